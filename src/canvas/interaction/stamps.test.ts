import { beforeEach, expect, test, vi } from 'vitest'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo } from '@/documents/annotations/history'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { answerRequests, refusal } from '@/services/fake-server'
import type { ApiStamp } from '@/services/stamps'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import { canvasStampsDelete, canvasStampsFetch, stampForTool } from '../toolbox/stamps'
import { groupAsStamp } from './stamps'

const documentKey = { documentId: 'doc' }
const page = makePageKey({ pageId: 'page', documentKey })
const box = (id: string, sides: Parameters<typeof makeRect>) =>
  normalizeAnnotation({ id, type: 'rectangle', userId: 'me', turns: 1, geometry: rectToPath(makeRect(...sides)) })
const MARKUPS = [box('wide', [10, 20, 110, 40]), box('low', [10, 60, 50, 70])]
const onPage = () => Object.values(getPageAnnotationMap(getState(), page) ?? {})
const sizeOf = (annotations: readonly AnnotationRecord[]) => {
  const { left = 0, top = 0, right = 0, bottom = 0 } = annotationsBoundingBox(annotations, { flush: true }) ?? {}
  return [left, top, right, bottom].map(Math.round)
}

let saved: ApiStamp[] = []
let refused = ''
beforeEach(() => {
  saved = []
  refused = ''
  answerRequests((request, body) => {
    if (refused && request.includes(refused)) return refusal(500)
    if (request.startsWith('GET')) return { stamps: saved }
    if (request.startsWith('POST')) saved.push({ ...(body as ApiStamp), id: `saved-${saved.length + 1}` })
    return { id: saved.at(-1)?.id }
  })
  const annotations = Object.fromEntries(MARKUPS.map((markup) => [markup.id, markup]))
  setWholeState(setPageAnnotations(createLegacyRootState(), page, annotations))
  setDocumentPages('doc', [{ id: 'page', index: 0, dimensions: pageDimensionsFromCrop([0, 400, 300, 0], 90) }])
})
const make = () => dispatch(groupAsStamp(page, MARKUPS, 'me'))

test('markups of a turned page are saved upright, and the stamp lies where they lay, in one step', async () => {
  const place = sizeOf(MARKUPS)
  const entry = await make()
  const [left = 0, top = 0, right = 0, bottom = 0] = entry ? sizeOf([entry.annotation]) : []
  expect([right - left, bottom - top]).toEqual([50, 100])
  expect(onPage().map(({ type, childAnnotations }) => [type, childAnnotations.length])).toEqual([['stamp', 2]])
  expect(sizeOf(onPage())).toEqual(place)
  expect(selectCurrentToolRecord(getState())).toMatchObject({ name: 'stamp', stampId: 'saved-1' })
  await canvasHistoryBookUndo(documentKey)
  expect(onPage()).toHaveLength(2)
})

test('what others have done to the markups while their stamp was being saved is in the one on the page', async () => {
  const making = make()
  const [wide] = MARKUPS
  if (wide) setWholeState(setPageAnnotations(getState(), page, { wide: { ...wide, stroke: '#ff0000' } }))
  await making
  expect(onPage().map(({ childAnnotations }) => childAnnotations.map(({ stroke }) => stroke))).toEqual([['#ff0000']])
})

test('markups stay as they are when their stamp can’t be saved', async () => {
  refused = 'POST'
  const before = getState()
  await expect(make()).rejects.toThrow()
  expect(onPage()).toEqual(MARKUPS)
  expect(getState().canvasStampsList).toBe(before.canvasStampsList)
})

test('saved stamps come newest first, without the damaged, and go only when the server let them all go', async () => {
  await make()
  await make()
  saved.push({ id: 'damaged', annotation: { type: 'Nothing' } })
  await canvasStampsFetch()
  expect(getState().canvasStampsList).toEqual(['saved-2', 'saved-1'])
  refused = 'stamps/saved-1'
  await expect(canvasStampsDelete(['saved-1', 'saved-2'])).rejects.toThrow()
  expect(stampForTool(getState(), { stampId: 'saved-2' })?.id).toBe('saved-2')
  refused = ''
  await canvasStampsDelete(['saved-1', 'saved-2'])
  expect(getState().canvasStampsList).toEqual([])
  expect(stampForTool(getState(), { stampId: 'saved-2' })?.id).toContain('DRAFT ISSUE')
})
