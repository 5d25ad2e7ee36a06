/** Where a table begins and how long it is, as the table list of a font says. */
function findTable(view: DataView, tag: string) {
  const code = [...tag].reduce((sum, letter) => sum * 256 + letter.charCodeAt(0), 0)
  for (let entry = 12; entry < 12 + view.getUint16(4) * 16; entry += 16) {
    if (view.getUint32(entry) === code) return { entry, start: view.getUint32(entry + 8) }
  }
  throw new Error(`A font without ${tag}`)
}

/** Fonts show a box for what they don't have. PDF files count on seeing nothing, for instance where a space is unnamed. */
function emptyMissingLetter(view: DataView) {
  const hasLongOffsets = view.getUint16(findTable(view, 'head').start + 50) === 1
  const { start } = findTable(view, 'loca')
  if (hasLongOffsets) view.setUint32(start, view.getUint32(start + 4))
  else view.setUint16(start, view.getUint16(start + 2))
}

/** In the order of the alphabet; Unicode has none for q, and x looks small enough. */
const SMALL_CAPITALS = 'ᴀʙᴄᴅᴇꜰɢʜɪᴊᴋʟᴍɴᴏᴘqʀꜱᴛᴜᴠᴡxʏᴢ'

/** PDFium looks for small capitals and old figures here, each 0xf700 above its plain letter. */
const FIRST = 0xf720
const LAST = 0xf7ff

function plainForm(code: number): string {
  const letter = String.fromCharCode(code - 0xf700)
  return SMALL_CAPITALS[letter.charCodeAt(0) - 97] ?? letter.toUpperCase()
}

/** Sections of letters that follow each other, as a font lists them: four columns, one line a section. */
class LetterTable {
  private readonly count: number

  constructor(
    private readonly view: DataView,
    private readonly start: number,
  ) {
    this.count = view.getUint16(start + 6) / 2
  }

  column(index: number): number[] {
    const at = this.start + 14 + (index ? 2 : 0) + index * this.count * 2
    return Array.from({ length: this.count }, (_, line) => this.view.getUint16(at + line * 2))
  }

  /** The glyph numbers behind the columns, which some sections refer to. */
  get glyphs(): number[] {
    const at = 16 + this.count * 8
    const length = (this.view.getUint16(this.start + 2) - at) / 2
    return Array.from({ length }, (_, index) => this.view.getUint16(this.start + at + index * 2))
  }
}

function findLetterTable(view: DataView): LetterTable {
  const { start } = findTable(view, 'cmap')
  for (let entry = start + 4; entry < start + 4 + view.getUint16(start + 2) * 8; entry += 8) {
    const subtable = start + view.getUint32(entry + 4)
    if (view.getUint16(subtable) === 4) return new LetterTable(view, subtable)
  }
  throw new Error('A font without a list of its letters')
}

/** The font's list of letters, with the small capitals where PDFium looks for them. */
function listWithSmallCapitals(view: DataView): Uint16Array {
  const table = findLetterTable(view)
  const [ends = [], starts = [], shifts = [], distances = []] = [0, 1, 2, 3].map((index) => table.column(index))
  const { glyphs } = table
  const glyphOf = (text: string) => {
    const code = text.charCodeAt(0)
    const line = ends.findIndex((end) => end >= code)
    const [start = 0, shift = 0, distance = 0] = [starts[line], shifts[line], distances[line]]
    if (code < start) return 0
    if (!distance) return (code + shift) & 0xffff
    const glyph = glyphs[distance / 2 - (ends.length - line) + code - start] ?? 0
    return glyph && (glyph + shift) & 0xffff
  }
  const added = Array.from({ length: LAST - FIRST + 1 }, (_, index) => glyphOf(plainForm(FIRST + index)))
  const line = ends.findIndex((end) => end >= FIRST)
  const count = ends.length + 1
  // Distances count from where they stand, so those before the new line grow by it.
  const moved = distances.map((distance, index) => (distance && index < line ? distance + 2 : distance))
  const columns = [
    ends.toSpliced(line, 0, LAST),
    [0],
    starts.toSpliced(line, 0, FIRST),
    shifts.toSpliced(line, 0, 0),
    moved.toSpliced(line, 0, (count - line + glyphs.length) * 2),
    [...glyphs, ...added],
  ].flat()
  const power = 2 ** Math.floor(Math.log2(count))
  const search = [count * 2, power * 2, Math.log2(power), (count - power) * 2]
  // One list, for Unicode, that begins twelve bytes on.
  return Uint16Array.of(0, 1, 3, 1, 0, 12, 4, (columns.length + 7) * 2, 0, ...search, ...columns)
}

/** A font as it is to stand in for one that a PDF file leaves out. */
export function toStandIn(font: Uint8Array): Uint8Array<ArrayBuffer> {
  const listAt = Math.ceil(font.length / 4) * 4
  const list = listWithSmallCapitals(new DataView(font.buffer, font.byteOffset, font.length))
  const bytes = new Uint8Array(listAt + list.byteLength)
  bytes.set(font)
  const view = new DataView(bytes.buffer)
  for (const [index, value] of list.entries()) view.setUint16(listAt + index * 2, value)
  const { entry } = findTable(view, 'cmap')
  view.setUint32(entry + 8, listAt)
  view.setUint32(entry + 12, list.byteLength)
  emptyMissingLetter(view)
  return bytes
}
