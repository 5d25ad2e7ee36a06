import { expect, test } from 'vitest'
import type { LayerRecord } from '@/documents/store/layers'
import { layerRows } from './layer-rows'

const layer = (id: string, parentId?: string): LayerRecord => ({
  id,
  label: id,
  isStatic: false,
  isPrivate: false,
  ...(parentId && { parentId }),
})

/** One letter a layer, two spaces a level */
const draw = (layers: readonly LayerRecord[], ...collapsed: string[]) =>
  layerRows(layers, new Set(collapsed)).map((row) => `${'  '.repeat(row.depth)}${row.layer.id}`)

const tree = [layer('a'), layer('c', 'b'), layer('b', 'a'), layer('d', 'a'), layer('e')]

test('layers stand below their parents, wherever these are in the list', () => {
  expect(draw(tree)).toEqual(['a', '  b', '    c', '  d', 'e'])
  expect(draw(tree, 'b')).toEqual(['a', '  b', '  d', 'e'])
  expect(draw(tree, 'a')).toEqual(['a', 'e'])
})

test('a branch goes on beside its rows until its last sibling', () => {
  expect(layerRows(tree, new Set()).map(({ branches }) => branches)).toEqual([[], [true], [true, false], [false], []])
})

test('layers that hang below no listed one stand at the top level, and each stands once', () => {
  expect(draw([layer('lost', 'gone'), layer('x', 'y'), layer('y', 'x')])).toEqual(['lost', 'x', '  y'])
})
