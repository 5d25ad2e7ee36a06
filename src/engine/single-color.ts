import { joinContent, readContent } from './content'
import { colorOperands } from './content-builder'
import { drawingsOf } from './layer-content'
import type { EnginePage } from './page'

const CHOOSES_COLOR = new Set(['g', 'G', 'rg', 'RG', 'k', 'K', 'cs', 'CS', 'sc', 'SC', 'scn', 'SCN'])

/** Gives every line and letter of a page the same colour, "#rrggbb"; pictures keep theirs. */
export function drawInOneColor(page: EnginePage, color: string): void {
  const operands = colorOperands(color)
  const choice = new TextEncoder().encode(`${operands} rg ${operands} RG`)
  for (const drawing of drawingsOf([page])) {
    const { content } = drawing
    const parts = [choice]
    let keptFrom = 0
    for (const { operator, start, end } of readContent(content)) {
      if (!CHOOSES_COLOR.has(operator)) continue
      parts.push(content.slice(keptFrom, start))
      keptFrom = end
    }
    drawing.content = joinContent([...parts, content.subarray(keptFrom)])
  }
}
