import { expect, it } from 'vitest'
import { buildExportLayers, buildRasterLayers } from './layers'

const plain = { hiddenLayerIds: null, isLayerFocusMode: false, activeLayerId: 'general', focusOpacity: 15 }
const layers = {
  doors: { label: 'Doors', index: 1 },
  walls: { label: 'Walls', parentId: 'doors', referenceId: 'R7', visibleInExport: false },
}
const shown = { isHidden: false, isUnfocused: false }

it.each([
  ['nothing to treat', { doors: layers.doors }, plain, null],
  ['a layer of the file, which is named although it is drawn', layers, plain, { dict: { general: shown } }],
  [
    'a hidden layer',
    layers,
    { ...plain, hiddenLayerIds: ['walls'] },
    {
      dict: {
        general: shown,
        walls: { ...shown, isHidden: true, isDeleted: false, isContentDeleted: false, referenceId: 'R7' },
      },
    },
  ],
  [
    'a layer in focus',
    { doors: layers.doors },
    { ...plain, isLayerFocusMode: true, activeLayerId: 'doors' },
    { dict: { general: { isHidden: false, isUnfocused: true } }, focusOpacity: 0.15 },
  ],
])('draws %s', (_, records, view, expected) => {
  expect(buildRasterLayers(records, view)).toEqual(expected)
})

it('exports all layers but the one that every document has', () => {
  expect(buildExportLayers({ general: { label: 'General' } }, [])).toBeNull()
  expect(buildExportLayers(layers, ['doors'])).toEqual({
    dict: {
      doors: {
        name: 'Doors',
        index: 1,
        isHidden: true,
        isDeleted: false,
        isContentDeleted: false,
        isExcludedFromExport: false,
      },
      walls: {
        name: 'Walls',
        parentId: 'doors',
        referenceId: 'R7',
        isHidden: false,
        isDeleted: false,
        isContentDeleted: false,
        isExcludedFromExport: true,
      },
    },
  })
})
