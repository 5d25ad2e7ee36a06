import { expect, it } from 'vitest'
import { readSavedPicture, type SavedPiece } from './saved-pictures'

const line = (...places: (readonly [x: number, y: number])[]): SavedPiece => ({
  graphicsType: 6,
  points: places.map(([x, y]) => ({ x, y, z: 0 })),
})

/** Its place, a height of 2.5, and the name of its font */
function note(text: string): SavedPiece {
  const bytes = (values: readonly number[], size: 4 | 8) => {
    const part = Buffer.alloc(values.length * size)
    for (const [index, value] of values.entries()) {
      if (size === 8) part.writeDoubleLE(value, index * size)
      else part.writeInt32LE(value, index * size)
    }
    return part
  }
  const word = (letters: string) =>
    Buffer.from(letters.padEnd(Math.ceil((letters.length + 1) / 2) * 2, '\0'), 'utf16le')
  const place = bytes([20, 10, 0, 0, 0, 1, 1, 0, 0], 8)
  const looks = [bytes([-1, 0], 4), bytes([2.5, 1, 0, 1], 8), bytes(Array(9).fill(0), 4)]
  return { graphicsType: 38, data: Buffer.concat([place, word(text), ...looks, word('Times'), word('')]) }
}

it('draws what a special program has saved for others: a frame of single lines, moved and coloured, and a note', () => {
  const shapes = readSavedPicture([
    { graphicsType: 29, matrix: { m00: 1, m10: 0, m01: 0, m11: 1, m03: 100, m13: 0 } },
    { graphicsType: 22, data: Uint8Array.of(0, 0, 255, 0xc2) },
    line([0, 0], [30, 0]),
    line([30, 0], [30, 20]),
    line([30, 20], [0, 20]),
    line([0, 20], [0, 0]),
    note('План'),
    { graphicsType: 31 },
    line([0, 0], [1, 1]),
  ])
  expect(shapes).toMatchObject([
    {
      kind: 'stroke',
      color: '#ff0000',
      path: [{ x: 100 }, { x: 130 }, { x: 130, y: 20 }, { x: 100 }, { x: 100, y: 0 }],
    },
    { kind: 'line', text: 'План', height: 2.5, font: { family: 'serif' }, place: [1, 0, 0, 1, 120, 10] },
    { kind: 'stroke', path: [{ x: 0 }, { x: 1 }] },
  ])
})
