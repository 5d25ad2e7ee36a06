import { transformXY } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import { quadEdges } from '@/core/geometry/quads'
import type { PackedPageText, PageTextCharacter, PageTextLine, PageTextResult, QuadSegments } from './contract'

type Line = PackedPageText['lines'][number]

/** A part of a line at its full height */
class LinePart {
  readonly topLeft: Point
  readonly topRight: Point
  readonly bottomRight: Point
  readonly bottomLeft: Point

  constructor({ matrix, bottom, top }: Line, start: number, end: number) {
    this.topLeft = transformXY(start, top, matrix)
    this.topRight = transformXY(end, top, matrix)
    this.bottomRight = transformXY(end, bottom, matrix)
    this.bottomLeft = transformXY(start, bottom, matrix)
  }

  get segments(): QuadSegments {
    return quadEdges(this)
  }
}

class Letter extends LinePart implements PageTextCharacter {
  constructor(
    line: Line,
    start: number,
    end: number,
    readonly text: string,
    readonly lineIndex: number,
    readonly level: number,
  ) {
    super(line, start, end)
  }
}

class WholeLine extends LinePart implements PageTextLine {
  readonly text: string
  readonly headingLevel: number | undefined

  constructor(
    line: Line,
    start: number,
    end: number,
    readonly startIndex: number,
    readonly endIndex: number,
  ) {
    super(line, start, end)
    this.text = line.text
    this.headingLevel = line.headingLevel
  }
}

/** A page's text as the worker hands it over, letter by letter. */
export function unpackPageText({ lines, letters, places }: PackedPageText): PageTextResult {
  const rects: PageTextCharacter[] = []
  const wholeLines = lines.map((line, lineIndex) => {
    const startIndex = rects.length
    let [left, right] = [Infinity, -Infinity]
    for (let index = startIndex; index < startIndex + line.letterCount; index++) {
      const [start = 0, end = 0, level = 0] = [places[index * 3], places[index * 3 + 1], places[index * 3 + 2]]
      rects.push(new Letter(line, start, end, letters[index] ?? '', lineIndex, level))
      left = Math.min(left, start)
      right = Math.max(right, end)
    }
    return new WholeLine(line, left, right, startIndex, rects.length - 1)
  })
  return { rects, lines: wholeLines }
}
