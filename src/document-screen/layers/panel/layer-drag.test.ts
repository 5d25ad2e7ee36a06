import { expect, test } from 'vitest'
import { type LayerRecord, STATIC_LAYERS } from '@/documents/store/layers'
import { layerRows } from '../layer-model/layer-rows'
import { dropPlace } from './layer-drag'

const layer = (id: string, parentId?: string): LayerRecord => ({
  id,
  label: id,
  isStatic: false,
  isPrivate: false,
  ...(parentId && { parentId }),
})
const tree = [layer('a'), layer('b', 'a'), layer('c', 'b'), layer('d', 'a'), layer('e'), layer('f', 'e')]
const rows = [...layerRows([STATIC_LAYERS.general], new Set()), ...layerRows(tree, new Set())]

test.each([
  ['above the first row', 'e', 0, 0.5, 'before a'],
  ['on the upper edge of a row', 'e', 2, 0.1, 'before b'],
  ['on a row', 'e', 4, 0.5, 'lastChild d'],
  ['on the lower edge of a row', 'e', 4, 0.9, 'after d'],
  ['between a layer and its first child', 'e', 1, 0.9, 'firstChild a'],
  ['below all rows', 'a', 6, 3, 'after e'],
  ['on itself', 'a', 1, 0.5, undefined],
  ['on its child', 'a', 2, 0.1, undefined],
  ["on its child's child", 'a', 3, 0.5, undefined],
  ['beside its own child', 'b', 4, 0.5, 'lastChild d'],
])('dragged %s', (_, dragged, over, share, expected) => {
  const place = dropPlace(rows, over, share, dragged)
  expect(place && `${place.position} ${place.layerId}`).toBe(expected)
})
