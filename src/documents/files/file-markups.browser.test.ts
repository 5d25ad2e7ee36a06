import { beforeEach, describe, expect, it, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { type AnnotationRecord, isReferenceAnnotation, unwrapReference } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import { setWholeState, store } from '@/core/store/store'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '../annotations/collection'
import { getAnnotationResourceBlob } from '../annotations/resources'
import { type DocumentHandle, getDocumentHandle } from '../opening/document-handle'
import { keepFile } from '../opening/sample-document'
import { addDocument } from '../store/documents-slice'
import { setDocumentLayers } from '../store/layers'
import { setPageScales } from '../store/page-scales'
import { changePageHere, getPageAtIndex } from '../store/pages-slice'
import {
  loadMarkupsOnLayers,
  loadPageAnnotationsFromFileAction,
  loadRescaledMeasurements,
  type PageMarkupReader,
  withPageScale,
} from './file-markups'

const annotation = (name: string, entries: string) =>
  `<</Type/Annot/Rect[10 10 50 50]/NM(${name})/C[1 0 0]/CreationDate(D:20240506)/T(Anna)${entries}>>`

const FILE_OBJECTS = {
  1000: annotation('square', '/Subtype/Square'),
  1001: annotation('link', '/Subtype/Link/Dest[100002 0 R/Fit]/QuadPoints[10 50 50 50 10 10 50 10]'),
  1002: annotation('picture', '/Subtype/Square/AP<</N 1010 0 R>>'),
  1003: annotation('field', '/Subtype/Widget/FT/Tx'),
  1004: annotation('on a layer', '/Subtype/Circle/OC 1012 0 R'),
  1005: annotation(
    'length',
    '/Subtype/Line/L[0 0 9 0]/Contents(0.32 m)/Measure<</Type/Measure/X[<</U(m)/C .0352777777/D 100>>]>>',
  ),
  1010: ['/Type/XObject/Subtype/Form/BBox[0 0 1 1]/Resources<</XObject<</I 1011 0 R>>>>', '/I Do'],
  1011: ['/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB', 'abc'],
  1012: '<</Type/OCG/Name(Walls)/__QLOcgUniqueId(walls)>>',
} as const

let documentId = ''
let count = 0
let pageKey: PageKey
let handle: DocumentHandle

const readFile: PageMarkupReader = async (page) => (await handle.data()).annotations(page)
const load = (read = readFile) => store.dispatch(loadPageAnnotationsFromFileAction(pageKey, read))
const status = () => getPageAtIndex(documentId, 0)(getState())?.documentAnnotationsStatus
const markups = () => Object.values(getPageAnnotationMap(getState(), pageKey) ?? {})
const named = (name: string) =>
  markups().filter((record) => isReferenceAnnotation(record) && record.referenceId === name)
const inner = (name: string) => named(name).map(unwrapReference)[0]
const put = (records: readonly AnnotationRecord[]) =>
  setWholeState(
    setPageAnnotations(getState(), pageKey, Object.fromEntries(records.map((record) => [record.id, record]))),
  )

beforeEach(async () => {
  // Stands for the sync, which is above this folder.
  const add = vi.fn((_key, commands) =>
    put([...markups(), ...commands.map((command: { annotation: AnnotationRecord }) => command.annotation)]),
  )
  Object.assign(intents, { canvasAnnotationsCommands: add })
  documentId = `marked ${count++}`
  addDocument({ id: documentId, title: 'Marked', ownerId: 'owner' })
  const annotations = '/Annots[1000 0 R 1001 0 R 1002 0 R 1003 0 R 1004 0 R]'
  const catalog = '/OCProperties<</OCGs[1012 0 R]/D<</Order[1012 0 R]>>>>'
  await keepFile(documentId, [{ entries: annotations }, { entries: '/Annots[1005 0 R]' }], {
    objects: FILE_OBJECTS,
    catalog,
  })
  handle = getDocumentHandle({ documentId })
  await handle.initPromise
  const page = getPageAtIndex(documentId, 0)(getState())
  if (page) pageKey = pageKeyOf({ documentId }, page)
})

describe('markups of a file', () => {
  it('become markups of the page, with links and pictures', async () => {
    await Promise.all([load(), load()])
    expect(status()).toBe('done')
    expect(markups()).toHaveLength(4)
    expect(named('square')[0]).toMatchObject({ userId: 'owner', page: 1, created: '2024-05-06T00:00:00.000Z' })
    expect(inner('square')).toMatchObject({ type: 'rectangle', author: 'Anna', stroke: '#ff0000' })
    expect(inner('link')).toMatchObject({ uri: `#pageId-${getPageAtIndex(documentId, 1)(getState())?.id}` })
    const [picture] = inner('picture')?.resourceReferences ?? []
    expect((await getAnnotationResourceBlob(picture?.key ?? ''))?.size).toBeGreaterThan(0)
  })

  it('stay away once the user deleted them, and come only once', async () => {
    await load()
    const [square] = named('square')
    put(
      markups().map((record) =>
        record === square ? { ...record, id: 'hidden', type: 'documentDereference' } : record,
      ),
    )
    changePageHere(documentId, pageKey.pageId, { documentAnnotationsStatus: undefined })
    await load()
    expect(markups()).toHaveLength(4)
    expect(named('square').map(({ type }) => type)).toEqual(['documentDereference'])
  })

  it.each([
    ['is there', {}, [['documentReference', 'layer']]],
    ['went with its markups', { isDeleted: true, isAnnotationsDeleted: true }, [['documentDereference', undefined]]],
    [
      'went without them',
      { isDeleted: true },
      [
        ['ellipse', undefined],
        ['documentDereference', undefined],
      ],
    ],
  ])('follow their layer when it %s', async (_, fields, expected) => {
    const layer = { id: 'layer', label: 'Walls', isStatic: false, isPrivate: false, referenceId: 'walls', ...fields }
    setDocumentLayers(documentId, { layer })
    const others = ['square', 'link', 'picture']
    await load()
    const onLayer = markups().filter((record) => !isReferenceAnnotation(record) || !others.includes(record.referenceId))
    expect(onLayer.map(({ type, layerId }) => [type, layerId])).toEqual(expected)
  })

  it('come where they are to go with their layer, though nobody has looked at the page', async () => {
    const layer = { id: 'layer', label: 'Walls', isStatic: false, isPrivate: false, referenceId: 'walls' }
    setDocumentLayers(documentId, { layer })
    await store.dispatch(loadMarkupsOnLayers(handle, ['other']))
    expect(markups()).toEqual([])
    await store.dispatch(loadMarkupsOnLayers(handle, ['other', 'layer']))
    expect(named('on a layer')).toHaveLength(1)
  })

  it('are read again after a failure', async () => {
    await expect(load(() => Promise.reject(new Error('disk')))).rejects.toThrow('disk')
    expect(status()).toBeUndefined()
    await load()
    expect(markups()).toHaveLength(4)
  })
})

it('measures with the scale that a user has chosen for the page, though nobody has looked at it since', async () => {
  const measured = getPageAtIndex(documentId, 1)(getState())
  if (measured) pageKey = pageKeyOf({ documentId }, measured)
  const load = () => store.dispatch(loadRescaledMeasurements(handle))
  await load()
  expect(markups()).toEqual([])
  setPageScales([{ ...METRIC_IDENTITY, documentId, pageId: pageKey.pageId, isChosen: true }])
  await load()
  const [length, hidden] = markups().flatMap(withPageScale(getState(), pageKey.pageId))
  expect(length).toMatchObject({ type: 'length', content: '' })
  expect([length?.scale, hidden?.type]).toEqual([undefined, 'documentDereference'])
})
