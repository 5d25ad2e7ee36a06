import { expect, test } from 'vitest'
import { getDefaultToolColor, getStrokePalette, PALETTES, quickColors } from './palettes'
import { type AnnotationDraft, normalizeAnnotation } from './records'
import { STAMP_PRESETS } from './stamp-presets'
import { canonicalToolId, getTool, TOOL_ENGINE_NAMES, type ToolDefinition } from './tool-catalogue'
import { getAnnotationToolId, getSelectionPalette, getToolAnnotationStyle, mergeToolStyle } from './tool-styles'

const tool = (id: string): ToolDefinition => {
  const definition = getTool(id)
  if (!definition) throw new Error(`No tool ${id}`)
  return definition
}

test.each<[string, AnnotationDraft]>([
  ['line', { type: 'line', startStyle: 'none', endStyle: 'none' }],
  ['arrow', { type: 'line', endStyle: 'openArrow' }],
  ['volume', { type: 'rectangleArea', captionSectionVisibility: { volume: true } }],
  ['perimeter', { type: 'polyLength', segmentCaptionDisplay: 'Hide' }],
  ['signature', { type: 'ink', subtype: 'signature', blendMode: 'multiply' }],
  ['highlighter', { type: 'ink', blendMode: 'multiply' }],
])('%s owns its markups', (id, draft) => {
  expect(getAnnotationToolId(normalizeAnnotation(draft))).toBe(id)
})

test('a new markup takes its tool’s style', () => {
  const length = getToolAnnotationStyle(tool('length'), 'fractional_in')
  expect(length).toMatchObject({ type: 'length', lengthOffset: 0, depth: 0, depthUnit: 'fractional_in' })
  expect(length).toMatchObject({ startStyle: 'openArrow', endStyle: 'openArrow', subject: 'Length' })
  const line = getToolAnnotationStyle({ ...tool('line'), id: 'my line', stroke: '#123456', subject: null }, 'mm')
  expect(line).toMatchObject({ startStyle: 0, endStyle: 0, stroke: '#123456', subject: 'Line' })
  expect(line).not.toHaveProperty('depth')
  const signature = normalizeAnnotation({ type: 'ink', stroke: '#000000' })
  expect(mergeToolStyle(tool('signature'), signature, 'mm')).toBe(signature)
})

test.each(['ink', 'highlighter', 'tape', 'textHighlight'])('%s begins with the first colour that it offers', (id) => {
  expect(tool(id).fill).toBe(tool(id).fills?.[0])
})

test('tools that only other programs know are found by name', () => {
  expect(getTool('snaplessLine')).toBeNull()
  expect(canonicalToolId('snaplessLine')).toBe('snaplessLine')
  expect(canonicalToolId('rectangleArea')).toBe('area')
  expect(TOOL_ENGINE_NAMES.pdf.fromApi('PolygonArea')).toBe('area')
  expect(TOOL_ENGINE_NAMES.pdf.toApi('lassoSelect')).toBe('LassoSelect')
})

test('a selection of several tools gets the common palette', () => {
  const highlighter = normalizeAnnotation({ type: 'ink', blendMode: 'multiply' })
  const textHighlight = normalizeAnnotation({ type: 'textHighlight' })
  const fills = getSelectionPalette('fill')
  expect(fills({ annotations: [highlighter, highlighter] })).toBe(PALETTES.highlighter)
  expect(fills({ annotations: [highlighter, textHighlight] })).toBe(PALETTES.defaultFill)
  expect(fills({ annotations: [] })).toBe(PALETTES.defaultFill)
  expect(getStrokePalette('no tool')).toBe(PALETTES.defaultStroke)
  expect(getDefaultToolColor('callout', 'fill')).toBe('#FFFFFF')
  expect(quickColors(PALETTES.defaultFill)).toEqual(['none', '#FFFFFF', '#E11D2E'])
})

test('stamps of two lines stand in their frame', () => {
  const presets = Object.values(STAMP_PRESETS)
  expect(presets).toHaveLength(12)
  expect(presets[0]?.id).toBe('stamp-preset-text-         DRAFT ISSUE')
  expect(presets[3]?.annotation.childAnnotations.slice(1).map(({ matrix }) => matrix[5])).toEqual([26, 8])
})
