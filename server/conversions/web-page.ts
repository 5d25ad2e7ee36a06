import type { Paragraph } from './flowing-pages'
import { escapeMarkup, readFontName, textOfParagraph, type WrittenPage } from './written-pages'

const round = (points: number) => Math.round(points * 10) / 10

function toParagraph(paragraph: Paragraph): string {
  const { runs, size, indent, spaceAbove, isCentred } = paragraph
  const text = runs.map(({ text, font }) => {
    const { isBold, isItalic } = readFontName(font)
    const plain = escapeMarkup(text)
    const slanted = isItalic ? `<i>${plain}</i>` : plain
    return isBold ? `<b>${slanted}</b>` : slanted
  })
  const style = `font-size:${round(size)}pt;margin:${round(spaceAbove)}pt 0 0 ${round(indent)}pt`
  return `<p dir="auto" style="${style}${isCentred ? ';text-align:center' : ''}">${text.join('')}</p>`
}

/** A page that holds its pictures itself; each page of the document is a section of it. */
export function toWebPage(pages: readonly WrittenPage[]): string {
  const sections = pages.map(({ width, left, right, blocks }) => {
    const content = blocks.map((block) =>
      block.kind === 'text'
        ? toParagraph(block)
        : `<img alt="" width="${Math.round((block.width * 4) / 3)}" src="data:${block.type};base64,${Buffer.from(block.bytes).toString('base64')}">`,
    )
    const style = `max-width:${round(width - left - right)}pt;padding:24pt ${round(right)}pt 24pt ${round(left)}pt`
    return `<section style="${style}">\n${content.join('\n')}\n</section>`
  })
  const paragraphs = pages.flatMap(({ blocks }) => blocks.filter((block) => block.kind === 'text'))
  const lengthOf = (paragraph: Paragraph) => textOfParagraph(paragraph).length
  const [longest] = [...paragraphs].sort((a, b) => lengthOf(b) - lengthOf(a))
  const { family } = readFontName(longest?.runs[0]?.font ?? '')
  const title = paragraphs[0] ? textOfParagraph(paragraphs[0]) : 'Document'
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeMarkup(title)}</title>
<style>
body{margin:0 auto;width:fit-content;max-width:100%;font-family:"${escapeMarkup(family)}",sans-serif;line-height:1.25}
section{border-bottom:1px solid #ccc;break-after:page}
p{white-space:pre-wrap}
img{display:block;max-width:100%;margin-top:12pt}
</style>
</head>
<body>
${sections.join('\n')}
</body>
</html>
`
}
