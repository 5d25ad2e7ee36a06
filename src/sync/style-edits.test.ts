import { beforeAll, expect, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { setTextMeasurement } from '@/annotations/text-measurement'
import { TOOL_LIST, type ToolDefinition } from '@/annotations/tool-catalogue'
import { getToolAnnotationStyle } from '@/annotations/tool-styles'
import { isAnnotationType } from '@/annotations/vocabulary'
import '@/core/store/store'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { readPdfAnnotation } from '@/pdf-worker/annotations/reading'
import { writePdfAnnotation } from '@/pdf-worker/annotations/writing'
import { editedField, getStyleGroups, type PropertyName } from './edit-properties'
import { fromApiAnnotation, toApiAnnotation } from './server-annotations/annotation-records'
import { editedValue, styleEdits } from './style-edits'

beforeAll(async () => {
  setTextMeasurement((size) => (line) => ({ width: (line.length * size) / 2 }))
  await loadNodeEngine()
})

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

const offered = (record: AnnotationRecord) =>
  getStyleGroups(record).flatMap((group) =>
    (SHOWN[group] ?? []).flatMap((name) => (editedField(record, group, name) ? [[group, name] as const] : [])),
  )
const properties = (record: AnnotationRecord) =>
  offered(record).map(([group, name]) => [group, name, editedValue(record, group, name)])
const fromServer = (record: AnnotationRecord) =>
  normalizeAnnotation(fromApiAnnotation(toApiAnnotation(record), { turns: 0, resources: {} }))

const TOOLS = TOOL_LIST.filter(({ type }) => isAnnotationType(type))

function drawnWith(tool: ToolDefinition) {
  const style = getToolAnnotationStyle(tool, 'm')
  const geometry = parseSvgPath('M0 0L50 0L50 50L0 50Z')
  return normalizeAnnotation({ ...style, type: style.type ?? 'ink', id: 'a', userId: 'me', geometry })
}

test.each(TOOLS)('what $name draws here and what others draw with it has the same properties', (tool) => {
  const here = drawnWith(tool)
  expect(properties(fromServer(here))).toEqual(properties(here))
})

async function fromFile(record: AnnotationRecord) {
  const document = await EngineDocument.create()
  const page = document.addPage(0, { width: 100, height: 100 })
  const uriData = { type: 'page', pageIndex: 0 } as const
  const annotation = await writePdfAnnotation(page, { ...record, metadata: { userName: '', uriData } })
  page.annotations = annotation ? [annotation] : []
  const reopened = await EngineDocument.open(document.save())
  const [saved] = reopened.page(0).annotations
  const read = saved && (await readPdfAnnotation(reopened, saved, 0))
  if (!read) throw new Error('Not read')
  const { scale, subject, ...fields } = read
  return normalizeAnnotation(fields)
}

/** Unlike what any tool begins with */
const CHOSEN: Partial<AnnotationRecord> = {
  stroke: '#0000ff',
  strokeOpacity: 0.8,
  strokeWidth: 3,
  strokeStyle: 2,
  startStyle: 'slash',
  endStyle: 'openArrow',
  borderStyle: 1,
  fill: '#00ff00',
  fillOpacity: 0.6,
  linkStyle: 1,
  captionColor: '#ff0000',
  captionFontSize: 20,
  captionBackground: '#ffff00',
  captionBackgroundOpacity: 0.4,
  captionDisplay: 'Hide',
  captionPlacement: 'Inline',
  segmentCaptionDisplay: 'Hide',
  segmentCaptionPlacement: 'Above',
}

test.each(TOOLS.filter((tool) => offered(drawnWith(tool)).length > 0))(
  'what can be chosen for what $name draws is kept by the server and in a saved file',
  async (tool) => {
    let chosen = drawnWith(tool)
    for (const [group, name] of offered(chosen)) {
      chosen = { ...chosen, ...styleEdits(chosen, group, { [name]: CHOSEN[name] }) }
    }
    expect(properties(fromServer(chosen))).toEqual(properties(chosen))
    expect(properties(await fromFile(chosen))).toEqual(properties(chosen))
  },
)
