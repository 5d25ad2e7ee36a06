import { expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { TOOL_LIST } from '@/annotations/tool-catalogue'
import { getToolAnnotationStyle } from '@/annotations/tool-styles'
import { isAnnotationType } from '@/annotations/vocabulary'
import '@/core/store/store'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { getStyleGroups, type PropertyName } from './edit-properties'
import { fromApiAnnotation, toApiAnnotation } from './server-annotations/annotation-records'
import { editedValue } from './style-edits'

test('a caption without a look of its own is said to look as it is drawn', () => {
  const length = normalizeAnnotation({ type: 'polyLength', id: 'a', stroke: '#E11D2E', strokeWidth: 1 })
  expect(editedValue(length, 'caption', 'captionColor')).toBe('#E11D2E')
  expect(editedValue(length, 'caption', 'captionFontSize')).toBeGreaterThan(5)
  expect(editedValue({ ...length, captionFontSize: 20 }, 'caption', 'captionFontSize')).toBe(20)
})

const SHOWN: Readonly<Record<string, readonly PropertyName[]>> = {
  outline: ['stroke', 'strokeOpacity', 'strokeWidth', 'strokeStyle', 'startStyle', 'endStyle', 'borderStyle'],
  fill: ['fill', 'fillOpacity'],
  text: ['stroke', 'strokeWidth'],
  link: ['stroke', 'strokeWidth', 'strokeStyle', 'linkStyle'],
  caption: ['captionColor', 'captionFontSize', 'captionBackground', 'captionBackgroundOpacity'],
  measure: ['captionDisplay', 'captionPlacement', 'segmentCaptionDisplay', 'segmentCaptionPlacement'],
}

test.each(TOOL_LIST.filter(({ type }) => isAnnotationType(type)))(
  'what $name draws here and what others draw with it has the same properties',
  (tool) => {
    const style = getToolAnnotationStyle(tool, 'm')
    const geometry = parseSvgPath('M0 0L10 0L10 10L0 10Z')
    const here = normalizeAnnotation({ ...style, type: style.type ?? 'ink', id: 'a', userId: 'me', geometry })
    const there = normalizeAnnotation(fromApiAnnotation(toApiAnnotation(here), { turns: 0, resources: {} }))
    const properties = (record: typeof here) =>
      getStyleGroups(record).flatMap((group) =>
        (SHOWN[group] ?? []).map((name) => [group, name, editedValue(record, group, name)]),
      )
    expect(properties(there)).toEqual(properties(here))
  },
)
