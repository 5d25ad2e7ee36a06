import { groupedBy } from '@/core/values/lists'
import { clamp } from '@/core/values/numbers'
import type { Paragraph } from './flowing-pages'
import { isRightToLeft, type TextRun } from './paragraphs'
import type { Cell } from './table-rows'
import {
  type DrawnFigure,
  type DrawnHandwriting,
  type DrawnRow,
  escapeMarkup,
  readFontName,
  textOfParagraph,
  type WrittenPage,
} from './written-pages'

const SPACES = ['office', 'style', 'text', 'draw']
  .map((name) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name === 'draw' ? 'drawing' : name}:1.0"`)
  .concat(
    'xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"',
    'xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"',
  )
  .join(' ')

/** Above and beneath the text. Letters of another font may need a little more room than before. */
const MARGIN = 24

const points = (length: number) => `${Math.round(length * 10) / 10}pt`

type Attributes = Readonly<Record<string, string | undefined>>

function element(name: string, attributes: Attributes, content = ''): string {
  const written = Object.entries(attributes).flatMap(([key, value]) =>
    value === undefined ? [] : [` ${key}="${escapeMarkup(value)}"`],
  )
  return `<${name}${written.join('')}>${content}</${name}>`
}

/** European letters, Chinese ones, and those that join or run from right to left each have their own. */
const forAllScripts = (name: string, value: string | undefined): Attributes => ({
  [`fo:${name}`]: value,
  [`style:${name}-asian`]: value,
  [`style:${name}-complex`]: value,
})

type WriteStyle = (name: string) => string

/** Gives a style its name. Those that say the same are one. */
class Styles {
  private readonly names = new Map<string, string>()
  readonly written: string[] = []

  nameOf(write: WriteStyle): string {
    const content = write('')
    const known = this.names.get(content)
    if (known) return known
    const name = `S${this.names.size + 1}`
    this.names.set(content, name)
    this.written.push(write(name))
    return name
  }
}

const hasText = ({ blocks }: WrittenPage) => blocks.some(({ kind }) => kind === 'text')

const moveCell = (cell: Cell, by: number): Cell => ({ ...cell, left: cell.left + by, right: cell.right + by })

/** Only what stands at the paragraph's indent needs none. */
const needsTab = ({ cells: [first], indent }: Paragraph) => first !== undefined && first.left - indent > 0.1

interface TabStop {
  readonly place: number
  readonly side: string
  /** Which leads to it, and of which signs it is */
  readonly line?: string
  readonly sign?: string
}

/** They count from where most lines begin. */
function writeTabStops(paragraph: Paragraph): string {
  const { cells, blanks, indent, hanging } = paragraph
  const ofCells = cells.slice(needsTab(paragraph) ? 0 : 1).map(({ left, right, side, isLed }) => {
    const place = { left, right, center: (left + right) / 2 }[side]
    return { place, side, ...(isLed && { line: 'dotted', sign: '.' }) }
  })
  const ofBlanks = blanks.map((place) => ({ place, side: 'left', line: 'solid', sign: '_' }))
  const stops = [...ofCells, ...ofBlanks]
    .sort((a, b) => a.place - b.place)
    .map(({ place, side, line, sign }: TabStop) =>
      element('style:tab-stop', {
        'style:position': points(place - indent - hanging),
        'style:type': side,
        'style:leader-style': line,
        'style:leader-text': sign,
      }),
    )
  return stops.length > 0 ? element('style:tab-stops', {}, stops.join('')) : ''
}

/** Pages with text on the same paper have the same margins, as somebody would set them. */
function alignPages(pages: readonly WrittenPage[]): WrittenPage[] {
  const groups = groupedBy(pages, (page) => `${hasText(page)} ${Math.round(page.width)} ${Math.round(page.height)}`)
  const sides = new Map(
    [...groups.values()].flatMap((group) => {
      const [left, right] = (['left', 'right'] as const).map((side) =>
        Math.max(MARGIN, Math.min(...group.map((page) => page[side])) - 2),
      ) as [number, number]
      return group.map((page) => [page, { left, right }] as const)
    }),
  )
  return pages.map((page) => {
    const { left, right } = sides.get(page) ?? page
    const shifts = { left: Math.max(0, page.left - left - 2), center: 0, right: Math.max(0, page.right - right - 2) }
    const blocks = page.blocks.map((block) => {
      if (block.kind !== 'text') return block
      const cells = block.cells.map((cell) => moveCell(cell, shifts.left))
      const blanks = block.blanks.map((end) => end + shifts.left)
      return { ...block, indent: block.indent + shifts[block.side], cells, blanks }
    })
    return { ...page, left, right, blocks }
  })
}

function styleOfRun({ font, rise }: TextRun, size: number): WriteStyle {
  const { family, isBold, isItalic } = readFontName(font)
  const properties = element('style:text-properties', {
    ...forAllScripts('font-family', family),
    ...forAllScripts('font-size', points(size)),
    ...forAllScripts('font-weight', isBold ? 'bold' : undefined),
    ...forAllScripts('font-style', isItalic ? 'italic' : undefined),
    // Of any other size, Word files would raise them as large as they are.
    'style:text-position': rise ? `${rise > 0 ? 'super' : 'sub'} 58%` : undefined,
  })
  return (name) => element('style:style', { 'style:name': name, 'style:family': 'text' }, properties)
}

function styleOfPaper({ width, height, left, right }: WrittenPage): WriteStyle {
  const properties = element('style:page-layout-properties', {
    'fo:page-width': points(width),
    'fo:page-height': points(height),
    'style:print-orientation': width > height ? 'landscape' : 'portrait',
    'fo:margin-top': points(MARGIN),
    'fo:margin-bottom': points(MARGIN),
    'fo:margin-left': points(left),
    'fo:margin-right': points(right),
  })
  return (name) => element('style:page-layout', { 'style:name': name }, properties)
}

function writeFigure({ bytes, width, height }: DrawnFigure, scale: number, place?: Attributes): string {
  return element(
    'draw:frame',
    {
      'text:anchor-type': 'as-char',
      'svg:width': points(width * scale),
      'svg:height': points(height * scale),
      ...place,
    },
    element('draw:image', {}, element('office:binary-data', {}, Buffer.from(bytes).toString('base64'))),
  )
}

/** Behind the text, which keeps its place */
const styleOfHandwriting: WriteStyle = (name) =>
  element(
    'style:style',
    { 'style:name': name, 'style:family': 'graphic' },
    element('style:graphic-properties', {
      'style:wrap': 'run-through',
      'style:run-through': 'background',
      'style:horizontal-pos': 'from-left',
      'style:horizontal-rel': 'page',
      'style:vertical-pos': 'from-top',
      'style:vertical-rel': 'paragraph',
    }),
  )

/** Parts of one picture may touch: the next tab stop would be too far. */
const NARROWEST = 1

/** Each figure at its place, also where it is wider than the text, and smaller only where the page has no room */
function writeRow({ figures, spaceAbove }: DrawnRow, page: WrittenPage, scale: number) {
  // Rounded lengths may need a little more.
  const room = { width: page.width - 2 * MARGIN - 1, height: page.height - 2 * MARGIN - 16 }
  const start = Math.min(...figures.map(({ left }) => left))
  const width = Math.max(...figures.map((figure) => figure.left + figure.width)) - start
  const fit = Math.min(scale, room.width / width, ...figures.map(({ height }) => room.height / height))
  const left = clamp(start, MARGIN, MARGIN + room.width - width * fit)
  const stops: string[] = []
  const content = figures.map((figure, index) => {
    const before = figures[index - 1]
    const isApart = before && figure.left > before.left + before.width + NARROWEST
    if (isApart) stops.push(element('style:tab-stop', { 'style:position': points((figure.left - start) * fit) }))
    return `${isApart ? '<text:tab/>' : ''}${writeFigure(figure, fit)}`
  })
  const looks: Attributes = {
    'fo:margin-left': points(left - page.left),
    'fo:margin-right': points(Math.min(0, page.width - page.right - (left + width * fit) - 1)),
    'fo:margin-top': points(spaceAbove * scale ** 3),
  }
  return { looks, tabStops: element('style:tab-stops', {}, stops.join('')), content: content.join('') }
}

/**
 * The text as an office program keeps it, which makes every other format of it. Where its fonts need more room than those
 * of the file, a scale below 1 keeps each page on one.
 */
export function toOfficeDocument(pages: readonly WrittenPage[], scale: number): string {
  const [styles, papers] = [new Styles(), new Styles()]

  const writeText = (paragraph: Paragraph) =>
    (needsTab(paragraph) ? '<text:tab/>' : '') +
    paragraph.runs
      .map((run) => {
        // Several blanks would be one, and those at the beginning none.
        const text = escapeMarkup(run.text)
          .replace(/^ +| {2,}/g, ({ length }) => `<text:s text:c="${length}"/>`)
          .replace(paragraph.blanks.length > 0 ? /\t|_{3,}/g : /\t/g, '<text:tab/>')
        const style = styles.nameOf(styleOfRun(run, paragraph.size * scale))
        return `<text:span text:style-name="${style}">${text}</text:span>`
      })
      .join('')

  const looksOf = (paragraph: Paragraph): Attributes => {
    const { side, indent, hanging, spaceAbove } = paragraph
    const isTurned = isRightToLeft(textOfParagraph(paragraph))
    return {
      // Where text runs from right to left, the left margin lies at the right.
      [side === 'right' && !isTurned ? 'fo:margin-right' : 'fo:margin-left']: points(indent + hanging),
      'fo:text-indent': hanging ? points(-hanging) : undefined,
      'fo:margin-top': points(spaceAbove * scale ** 3),
      // Without the word for it, Arabic begins at the left in RTF.
      'fo:text-align': { left: undefined, center: 'center', right: 'end' }[side],
      'style:writing-mode': isTurned ? 'rl-tb' : undefined,
    }
  }

  const writeHandwriting = ({ picture, down }: DrawnHandwriting) => {
    const style = styles.nameOf(styleOfHandwriting)
    const place = { left: points(picture.left), top: points(down * scale) }
    const content = writeFigure(picture, 1, {
      'draw:style-name': style,
      'text:anchor-type': 'paragraph',
      'svg:x': place.left,
      'svg:y': place.top,
    })
    return { looks: { 'fo:line-height': '1pt', 'fo:keep-with-next': 'always' }, tabStops: '', content }
  }

  const writeBlock = (block: WrittenPage['blocks'][number] | undefined, page: WrittenPage) => {
    if (block?.kind === 'figures') return writeRow(block, page, scale)
    if (block?.kind === 'handwriting') return writeHandwriting(block)
    return block
      ? { looks: looksOf(block), tabStops: writeTabStops(block), content: writeText(block) }
      : { looks: {}, tabStops: '', content: '' }
  }

  let lastPaper = ''
  const writePage = (page: WrittenPage) => {
    const layout = styles.nameOf(styleOfPaper(page))
    const paper = papers.nameOf((name) =>
      element('style:master-page', { 'style:name': name, 'style:page-layout-name': layout }),
    )
    // Another paper begins a new page by itself.
    const isNewPaper = paper !== lastPaper
    lastPaper = paper
    const blocks = page.blocks.length > 0 ? page.blocks : [undefined]
    return blocks
      .map((block, place) => {
        const start = place === 0
        const { looks: own, tabStops, content } = writeBlock(block, page)
        const looks = {
          ...own,
          ...(start && { 'fo:margin-top': '0pt', 'fo:break-before': isNewPaper ? undefined : 'page' }),
        }
        const properties = element('style:paragraph-properties', looks, tabStops)
        const master = start && isNewPaper ? paper : undefined
        const style = styles.nameOf((name) =>
          element(
            'style:style',
            { 'style:name': name, 'style:family': 'paragraph', 'style:master-page-name': master },
            properties,
          ),
        )
        return `<text:p text:style-name="${style}">${content}</text:p>`
      })
      .join('\n')
  }

  const body = alignPages(pages).map(writePage).join('\n')
  return `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${SPACES} office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text">
<office:automatic-styles>
${styles.written.join('\n')}
</office:automatic-styles>
<office:master-styles>
${papers.written.join('\n')}
</office:master-styles>
<office:body><office:text>
${body}
</office:text></office:body>
</office:document>
`
}
