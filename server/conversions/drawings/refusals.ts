// Why a drawing can't be made into a PDF, for whoever has sent it

import type { Drawing } from './records'

export class DrawingRefusal extends Error {}

/** The first year's version whose files can be read: AC1014 */
const FIRST = 1014
const ENCRYPTED = 1

/** Looks at the first bytes only. */
export function refuseUnreadable(bytes: Uint8Array): void {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 6))
  const [, version] = /^AC(\d{4}|\d\.\d)/.exec(start) ?? []
  if (bytes.length === 0) throw new DrawingRefusal('The file is empty.')
  if (!version) throw new DrawingRefusal('It is no DWG drawing, whatever its name says.')
  if (Number(version) < FIRST)
    throw new DrawingRefusal('It was saved before 1997. Open it in a newer program, and save it once more.')
  const security = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (Number(version) > 1015 && bytes.length > 0x1c && security.getUint32(0x18, true) & ENCRYPTED)
    throw new DrawingRefusal('It is locked with a password. Save a copy without one.')
}

const SOLID = /^(?!AEC).*(SOLID|BODY|SURFACE|REGION)/
/** Beside bodies, a few lines are what these were made of. */
const FEW = 10

/** Instead of a blank page, or of one that lacks what the drawing is about */
export function refuseBlank(
  { undrawn, layouts }: Drawing,
  parts: readonly { readonly isPlain: boolean }[],
  pages: number,
): void {
  const hasSolids = [...undrawn].some((kind) => SOLID.test(kind))
  const isBare =
    parts.length < FEW && parts.every(({ isPlain }) => isPlain) && layouts.every(({ isAsMade }) => isAsMade)
  if (hasSolids && (pages === 0 || isBare))
    throw new DrawingRefusal(
      'It holds only bodies and surfaces that can’t be read. Make views of them on a sheet, and save it.',
    )
  if (pages > 0) return
  throw new DrawingRefusal(
    undrawn.size > 0
      ? 'All that it holds belongs to a special program. Export it there as an ordinary drawing.'
      : 'Nothing is drawn on it, or all of it lies on layers that are switched off.',
  )
}
