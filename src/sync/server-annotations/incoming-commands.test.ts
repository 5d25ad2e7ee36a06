import { beforeEach, expect, test, vi } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import type { DocumentData } from '@/documents/opening/document-data'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsCommandsFromWebSocket } from '../apply-commands'
import { toApiAnnotation } from './annotation-records'
import type { IncomingCommand } from './incoming-commands'

const page = makePageKey({ pageId: 'page', documentKey: { documentId: 'doc' } })
const inner = normalizeAnnotation({ type: 'line' })
const reference = (draft: object) =>
  normalizeAnnotation({ type: 'documentReference', referenceId: 'named', ...draft } as AnnotationDraft)
const inFile = reference({ id: 'file', annotation: inner })
const document = { data: async () => ({ annotations: async () => ({ file: inFile }) }) as unknown as DocumentData }
const receive = (...commands: IncomingCommand[]) => canvasPageAnnotationsCommandsFromWebSocket(page, commands, document)
const onPage = () => getPageAnnotationMap(getState(), page) ?? {}
const add = (draft: AnnotationDraft, fields: Partial<IncomingCommand> = {}): IncomingCommand => ({
  commandType: 'AddAnnot',
  annotation: toApiAnnotation(normalizeAnnotation(draft)),
  ...fields,
})

beforeEach(() => {
  setWholeState(setPageAnnotations(createLegacyRootState(), page, {}))
  setDocumentPages('doc', [{ id: 'page', index: 0, dimensions: pageDimensionsFromCrop([0, 9, 9, 0], 90) }])
})

test('takes in what others drew, with the files that the server names', async () => {
  const resourceReferences = [{ key: 'known' }, { key: 'unknown' }]
  const resources = { known: { id: 'known', uri: 'https://files.test/known' } }
  const childAnnotations = [normalizeAnnotation({ type: 'image', resourceReferences })]
  const picture = { id: 'a', type: 'stamp', turns: 1, resourceReferences, childAnnotations } as const
  await receive(add(picture, { currentRevision: 7, revision: 9, resources }))
  expect(onPage().a).toMatchObject({ revision: 7, turns: 1, pageId: 'page' })
  const found = [{ key: 'known', uri: 'https://files.test/known', isRemote: true }]
  expect(onPage().a).toMatchObject({ resourceReferences: found, childAnnotations: [{ resourceReferences: found }] })
  await receive({ commandType: 'DeleteAnnot', annotId: 'a' })
  expect(onPage()).toEqual({})
})

test('a markup that makes no sense is left out, and the others arrive', async () => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {})
  const unknown = { commandType: 'AddAnnot', annotation: { type: 'Hologram', annotationId: 'a' } } as const
  await receive(unknown, add({ id: 'b', type: 'line' }))
  expect(Object.keys(onPage())).toEqual(['b'])
  reported.mockRestore()
})

test("completes the file's own markups from the file, and leaves out what it no longer has", async () => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {})
  await receive(
    add(reference({ id: 'moved' })),
    add(reference({ id: 'lost', referenceId: 'gone' })),
    add({ id: 'b', type: 'line' }),
  )
  expect(Object.keys(onPage())).toEqual(['moved', 'b'])
  expect(onPage().moved).toMatchObject({ annotation: inner, isPersistentReference: true })
  reported.mockRestore()
})

test('shows a markup of the file again when others take back its removal', async () => {
  const hidden = reference({ id: 'hidden', type: 'documentDereference' })
  setWholeState(setPageAnnotations(getState(), page, { hidden }))
  await receive({ commandType: 'DeleteAnnot', annotationId: 'hidden' })
  expect(Object.values(onPage())).toMatchObject([
    { type: 'documentReference', referenceId: 'named', annotation: inner },
  ])
})
