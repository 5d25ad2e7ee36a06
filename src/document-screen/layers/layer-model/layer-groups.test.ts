import { expect, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { type LayerMap, type LayerRecord, STATIC_LAYERS } from '@/documents/store/layers'
import {
  areOwnMarkups,
  groupLayers,
  type InsertAt,
  layerChoices,
  layerGroupSections,
  layerPlacement,
} from './layer-groups'

const layer = (id: string, fields: Partial<LayerRecord> = {}): LayerRecord => ({
  id,
  label: id,
  isStatic: false,
  isPrivate: false,
  ...fields,
})
const mapOf = (...layers: LayerRecord[]): LayerMap => Object.fromEntries(layers.map((one) => [one.id, one]))
const idsOf = (layers: readonly LayerRecord[]) => layers.map(({ id }) => id).join(' ')

test('a document without layers has the general one', () => {
  const groups = groupLayers({})
  expect(groups).toEqual({ static: [STATIC_LAYERS.general], public: [], private: [] })
  expect(layerGroupSections(groups)).toEqual([{ key: 'static', items: [STATIC_LAYERS.general] }])
})

test('layers stand in their order: by index, then by age, then by name; deleted ones are left out', () => {
  const layers = mapOf(
    layer('second', { index: 2048 }),
    layer('first', { index: 1024 }),
    layer('young', { createdAt: 9 }),
    layer('b'),
    layer('a'),
    layer('gone', { isDeleted: true }),
    layer('own', { isPrivate: true }),
    STATIC_LAYERS.personal,
  )
  const groups = groupLayers(layers, { hasPersonalLayer: true })
  expect(idsOf(groups.public)).toBe('first second a b young')
  expect(idsOf(groups.private)).toBe('own')
  expect(idsOf(groups.static)).toBe('general personal')
  expect(idsOf(groupLayers(layers, { hasPersonalLayer: false }).static)).toBe('general')
})

test('the markups of others can’t go to a private layer; what came with the file can', () => {
  const layers = mapOf(STATIC_LAYERS.personal, layer('walls'), layer('own', { isPrivate: true }))
  const by = (userId: string) => normalizeAnnotation({ type: 'rectangle', userId })
  const ofFile = normalizeAnnotation({ type: 'documentReference', userId: 'owner' })
  const shown = (...markups: AnnotationRecord[]) =>
    idsOf(layerChoices(layers, areOwnMarkups(markups, 'me')).flatMap(({ items }) => items))
  expect(shown(by('me'), by(''), by('guest'), ofFile)).toMatch(/own$/)
  expect(shown(by('me'), by('other'))).toBe('general walls')
})

const tree = [layer('a', { index: 0 }), layer('b', { index: 1024 }), layer('child', { index: 5, parentId: 'b' })]

test.each<[InsertAt, string | null, object]>([
  ['top', null, { index: -1024 }],
  ['bottom', null, { index: 2048 }],
  // The reference is that of an earlier choice.
  ['bottom', 'child', { index: 2048 }],
  ['after', 'a', { index: 512 }],
  ['before', 'child', { index: -1019, parentId: 'b' }],
  ['child', 'a', { index: 0, parentId: 'a' }],
  ['child', 'b', { index: 1029, parentId: 'b' }],
  ['before', 'gone', { index: -1024 }],
  ['child', 'gone', { index: 0 }],
])('a new layer %s %s', (insertAt, reference, place) => {
  expect(layerPlacement(tree, insertAt, reference)).toEqual(place)
})
