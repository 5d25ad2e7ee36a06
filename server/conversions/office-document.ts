import { groupedBy } from '@/core/values/lists'
import type { Paragraph } from './flowing-pages'
import { type DrawnFigure, escapeMarkup, readFontName, type WrittenPage } from './written-pages'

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

/** Styles by what they say, each written once */
class Styles {
  private readonly names = new Map<string, string>()

  constructor(private readonly prefix: string) {}

  name(content: string): string {
    const known = this.names.get(content) ?? `${this.prefix}${this.names.size + 1}`
    this.names.set(content, known)
    return known
  }

  write = (toElement: (name: string, content: string) => string): string =>
    [...this.names].map(([content, name]) => toElement(name, content)).join('\n')
}

const hasText = ({ blocks }: WrittenPage) => blocks.some(({ kind }) => kind === 'text')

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
    const shift = Math.max(0, page.left - left - 2)
    const blocks = page.blocks.map((block) =>
      block.kind === 'text' && !block.isCentred ? { ...block, indent: block.indent + shift } : block,
    )
    return { ...page, left, right, blocks }
  })
}

/**
 * The text as an office program keeps it, which makes every other format of it. Where its fonts need more room than those
 * of the file, a scale below 1 keeps each page on one.
 */
export function toOfficeDocument(pages: readonly WrittenPage[], scale: number): string {
  const [papers, paragraphs, runs] = [new Styles('Paper'), new Styles('P'), new Styles('T')]

  const writeText = ({ runs: parts, size }: Paragraph) =>
    parts
      .map(({ text, font }) => {
        const { family, isBold, isItalic } = readFontName(font)
        const style = runs.name(
          `${family && `fo:font-family="${escapeMarkup(family)}" `}fo:font-size="${points(size * scale)}"${isBold ? ' fo:font-weight="bold"' : ''}${isItalic ? ' fo:font-style="italic"' : ''}`,
        )
        const content = escapeMarkup(text).replace(/\t/g, '<text:tab/>')
        return `<text:span text:style-name="${style}">${content}</text:span>`
      })
      .join('')

  const writeFigure = ({ png, width, height }: DrawnFigure, page: WrittenPage) => {
    const room = { width: page.width - page.left - page.right, height: page.height - 2 * MARGIN - 16 }
    const fit = Math.min(scale, room.width / width, room.height / height)
    const size = `svg:width="${points(width * fit)}" svg:height="${points(height * fit)}"`
    const data = Buffer.from(png).toString('base64')
    return `<draw:frame text:anchor-type="as-char" ${size}><draw:image><office:binary-data>${data}</office:binary-data></draw:image></draw:frame>`
  }

  let lastPaper = ''
  const writePage = (page: WrittenPage) => {
    const paper = papers.name(
      `fo:page-width="${points(page.width)}" fo:page-height="${points(page.height)}" style:print-orientation="${page.width > page.height ? 'landscape' : 'portrait'}" fo:margin-top="${points(MARGIN)}" fo:margin-bottom="${points(MARGIN)}" fo:margin-left="${points(page.left)}" fo:margin-right="${points(page.right)}"`,
    )
    // A new paper begins a new page by itself.
    const isNewPaper = paper !== lastPaper
    lastPaper = paper
    const blocks = page.blocks.length > 0 ? page.blocks : [undefined]
    return blocks
      .map((block, place) => {
        const isFirst = place === 0
        const looks =
          block?.kind === 'text'
            ? `fo:margin-left="${points(block.indent)}" fo:margin-top="${points(isFirst ? 0 : block.spaceAbove * scale ** 3)}"${block.isCentred ? ' fo:text-align="center"' : ''}`
            : ''
        const start = isFirst && isNewPaper ? ` style:master-page-name="${paper}"` : ''
        const pageBreak = isFirst && !isNewPaper ? ' fo:break-before="page"' : ''
        const style = paragraphs.name(`${start}><style:paragraph-properties ${looks}${pageBreak}/>`)
        const content = block?.kind === 'text' ? writeText(block) : block ? writeFigure(block, page) : ''
        return `<text:p text:style-name="${style}">${content}</text:p>`
      })
      .join('\n')
  }

  const body = alignPages(pages).map(writePage).join('\n')
  return `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${SPACES} office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text">
<office:automatic-styles>
${papers.write((name, content) => `<style:page-layout style:name="${name}"><style:page-layout-properties ${content}/></style:page-layout>`)}
${paragraphs.write((name, content) => `<style:style style:name="${name}" style:family="paragraph"${content}</style:style>`)}
${runs.write((name, content) => `<style:style style:name="${name}" style:family="text"><style:text-properties ${content}/></style:style>`)}
</office:automatic-styles>
<office:master-styles>
${papers.write((name) => `<style:master-page style:name="${name}" style:page-layout-name="${name}"/>`)}
</office:master-styles>
<office:body><office:text>
${body}
</office:text></office:body>
</office:document>
`
}
