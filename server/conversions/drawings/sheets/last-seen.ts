// Models of solid parts as their author last saw them: from above, a bolt is a circle.

import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { transformPathRaw } from '@/core/geometry/path-commands'
import { unionRectList } from '@/core/geometry/rectangles'
import type { Sight } from '../curves'
import { isSomething, type Reaches } from '../reach'
import type { Block, Drawing, Thing } from '../records'
import { spread } from './groups'
import type { FoundParts } from './sheet-records'

/** Blocks in blocks: more are damage. */
const DEEPEST = 24

/** Nothing but lines and bodies. Whatever else there is lies flat, and is read from above: texts, dimensions, hatches. */
const isOfLines = (things: readonly Thing[], reaches: Reaches, depth = 0): boolean =>
  things.every((thing) => {
    if (thing.kind === 'line' || thing.kind === 'paragraphs') return !isSomething(reaches.of(thing))
    if (thing.kind !== 'insert') return thing.kind === 'stroke' || thing.kind === 'body'
    if (!thing.seenFrom || thing.outline || depth > DEEPEST) return false
    return [thing.texts, thing.block.things].every((list) => isOfLines(list, reaches, depth + 1))
  })

/** As if somebody had drawn what is seen */
function lookAt(things: readonly Thing[], sight: Sight): Thing[] {
  return things.flatMap((thing): Thing[] => {
    if (thing.kind === 'stroke' || thing.kind === 'body') {
      const path = thing.seenFrom?.(sight) ?? transformPathRaw(thing.path, sight.matrix)
      return [{ ...thing, kind: 'stroke', path }]
    }
    if (thing.kind !== 'insert') return []
    const places = thing.seenFrom?.(sight) ?? []
    return places.map((own) => ({
      ...thing,
      ...{ block: { things: lookAt(thing.block.things, own) }, places: [IDENTITY_MATRIX], texts: [] },
    }))
  })
}

const FROM_THE_SIDE: Sight = { matrix: [1, 0, 0, 0, 0, 0], lift: { x: 0, y: 1 } }
/** In parts of its size: plates are thinner, and people measure them. */
const LEAST_HEIGHT = 0.05
/** Of all things: of a plan, nearly none are so high. */
const LEAST_SHARE = 0.02

/** Undefined where it is better seen from above */
export function findLastSeen({ model: { things }, sight }: Drawing, { reaches, parts }: FoundParts): Block | undefined {
  if (!sight || !isOfLines(things, reaches)) return undefined
  const size = spread(unionRectList(parts.map(({ box }) => box)))
  const sides = lookAt(things, FROM_THE_SIDE)
    .map((thing) => reaches.of(thing))
    .filter(isSomething)
  const { top: ground } = unionRectList(sides)
  const high = sides.filter(({ bottom }) => bottom - ground > LEAST_HEIGHT * size)
  return high.length > LEAST_SHARE * sides.length ? { things: lookAt(things, sight) } : undefined
}
