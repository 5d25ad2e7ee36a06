import type { Paragraph } from './flowing-pages'
import type { TextRun } from './paragraphs'
import type { Cell } from './table-rows'
import { type DrawnFigure, escapeMarkup, readFontName, textOfParagraph, type WrittenPage } from './written-pages'

const round = (points: number) => Math.round(points * 10) / 10

function writeRun({ text, font, rise }: TextRun): string {
  const { isBold, isItalic } = readFontName(font)
  const place = rise && (rise > 0 ? 'sup' : 'sub')
  const plain = place ? `<${place}>${escapeMarkup(text)}</${place}>` : escapeMarkup(text)
  const slanted = isItalic ? `<i>${plain}</i>` : plain
  return isBold ? `<b>${slanted}</b>` : slanted
}

/** Where a cell's room ends: letters of another font need some of what is free between two. */
function endOf(cells: readonly Cell[], index: number): number {
  const [cell, next] = [cells[index], cells[index + 1]]
  if (!cell || !next) return cell?.right ?? 0
  if (next.side === 'left') return next.left
  return cell.side === 'right' ? cell.right : (cell.right + next.left) / 2
}

/** Web pages know no tab stops: each cell gets its room. Tabs stay between them, without a width, for whoever copies the row. */
function writeCells({ runs, cells, indent, hanging }: Paragraph): string {
  const texts: string[] = ['']
  for (const run of runs)
    for (const [index, text] of run.text.split('\t').entries()) {
      if (index > 0) texts.push('')
      if (text) texts.push(`${texts.pop()}${writeRun({ ...run, text })}`)
    }
  return texts
    .map((text, index) => {
      // It goes on in the next line.
      if (hanging && index === cells.length - 1) return text
      const { left, right, side } = cells[index] ?? { left: 0, right: 0, side: 'left' }
      const [start, end] = [index > 0 ? endOf(cells, index - 1) : indent, endOf(cells, index)]
      const place =
        side === 'right'
          ? `padding:0 ${round(end - right)}pt 0 .3em;text-align:right`
          : `padding-left:${round(left - start)}pt`
      return `<span style="min-width:${round(end - start)}pt;${place}">${text}</span>`
    })
    .join('\t')
}

function toParagraph(paragraph: Paragraph): string {
  const { runs, size, indent, spaceAbove, side, cells, hanging } = paragraph
  const text = cells.length > 0 ? writeCells(paragraph) : runs.map(writeRun).join('')
  const [left, right] = side === 'right' ? [0, indent] : [indent + hanging, 0]
  const style = `font-size:${round(size)}pt;margin:${round(spaceAbove)}pt ${round(right)}pt 0 ${round(left)}pt`
  const more = `${side === 'left' ? '' : `;text-align:${side}`}${hanging ? `;text-indent:${round(-hanging)}pt;white-space:pre-wrap` : ''}`
  return `<p dir="auto" style="${style}${more}">${text}</p>`
}

/** A photo keeps its file: the page may show it stretched. */
const toPicture = ({ bytes, type, width, height }: DrawnFigure) =>
  `<img alt="" width="${Math.round((width * 4) / 3)}" style="aspect-ratio:${round(width)}/${round(height)}" src="data:${type};base64,${Buffer.from(bytes).toString('base64')}">`

function writeBlock(block: WrittenPage['blocks'][number], page: WrittenPage): string {
  if (block.kind === 'text') return toParagraph(block)
  if (block.kind === 'figures') return `<div>${block.figures.map(toPicture).join(' ')}</div>`
  const { picture, down } = block
  return `<div class="pen" style="left:${round(picture.left - page.left)}pt;top:${round(down)}pt">${toPicture(picture)}</div>`
}

/** For devices without that font: much wider letters would push a table's columns aside. */
function genericOf(family: string): string {
  if (/mono|courier|consol/i.test(family)) return 'monospace'
  return /(?<!sans ?)serif|times|roman|georgia|garamond|cambria|palatino|palladio/i.test(family)
    ? 'serif'
    : 'sans-serif'
}

/**
 * A page that holds its pictures itself; each page of the document is a section of it. Rows that are too wide are moved by
 * themselves: else phones show all of it so small that nobody can read the text.
 */
export function toWebPage(pages: readonly WrittenPage[]): string {
  const sections = pages.map((page) => {
    const { width, left, right } = page
    const content = page.blocks.map((block) => writeBlock(block, page))
    const style = `max-width:${round(width - left - right)}pt;padding:24pt ${round(right)}pt 24pt ${round(left)}pt`
    return `<section style="${style}">\n${content.join('\n')}\n</section>`
  })
  const paragraphs = pages.flatMap(({ blocks }) => blocks.filter((block) => block.kind === 'text'))
  const [longest] = paragraphs.flatMap(({ runs }) => runs).sort((a, b) => b.text.length - a.text.length)
  const { family } = readFontName(longest?.font ?? '')
  const title = paragraphs[0] ? textOfParagraph(paragraphs[0]) : 'Document'
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeMarkup(title)}</title>
<style>
body{margin:0 auto;width:fit-content;max-width:100%;font-family:"${escapeMarkup(family)}",${genericOf(family)};line-height:1.25}
section{border-bottom:1px solid #ccc;break-after:page}
p{white-space:pre-wrap}
p:has(span){tab-size:0;white-space:pre}
span{display:inline-block;box-sizing:border-box;white-space:pre;text-indent:0}
@media screen{section{overflow-x:auto}}
img{max-width:100%;margin-top:12pt}
.pen{position:relative}
.pen img{position:absolute;z-index:-1;max-width:none;margin:0}
</style>
</head>
<body>
${sections.join('\n')}
</body>
</html>
`
}
