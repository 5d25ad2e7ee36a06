import { expect, it } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { type Path, rectToPath } from '@/core/geometry/path-commands'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { setAnnotation } from '@/documents/annotations/collection'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { deletePageAction } from '@/documents/operations/page-operations'
import { putDocumentFile } from '@/documents/storage/browser-storage'
import { addDocument } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { EngineDocument } from '@/engine/document'
import { samplePdf } from '@/engine/sample-pdf'
import { getMessage, getMessagesList } from '@/ui/toasts/toasts-slice'
import { exportDocument } from './export'

const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes)
const toBytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

/** Two pages by another program. The signature leaves out itself, as a true one does. `others`: further fields */
function foreignFile(signature?: string, others = ''): Uint8Array<ArrayBuffer> {
  const field = `<</Type/Annot/Subtype/Widget/FT/Sig/T(Signed)/Rect[9 9 99 49]/P 100000 0 R/V 1001 0 R>>`
  const sealed = `<</Type/Sig/ByteRange[0 ${'1'.repeat(9)} ${'2'.repeat(9)} ${'3'.repeat(9)}]${signature}/Contents<${'0'.repeat(99)}0>>>`
  const file = samplePdf([{ entries: signature === undefined ? '' : `/Annots[1000 0 R${others}]` }, {}], {
    objects: signature === undefined ? {} : { 1000: field, 1001: sealed },
    catalog: signature === undefined ? '' : '/AcroForm<</SigFlags 3/Fields[1000 0 R]>>',
  })
  const text = latin1(file)
  const gap = text.indexOf('/Contents<') + '/Contents'.length
  const rest = text.indexOf('>', gap) + 1
  const place = (number: number) => `${number}`.padStart(9, '0')
  return toBytes(
    text
      .replace('1'.repeat(9), place(gap))
      .replace('2'.repeat(9), place(rest))
      .replace('3'.repeat(9), place(text.length - rest)),
  )
}

let documentId = ''
async function open(file: Uint8Array<ArrayBuffer>) {
  documentId = newId()
  await putDocumentFile(documentId, 'application/pdf', file, documentId)
  addDocument({ id: documentId, title: documentId })
  await getDocumentHandle({ documentId }).initPromise
}

function draw(isHidden = false, geometry?: Path) {
  const [page] = getDocumentPages(documentId)(getState())
  const markup = normalizeAnnotation({ type: 'rectangle', isHidden, ...(geometry && { geometry }) })
  if (page) setWholeState(setAnnotation(getState(), pageKeyOf({ documentId }, page), markup))
}

async function download() {
  const bytes = new Uint8Array(await (await exportDocument(documentId)).arrayBuffer())
  const document = await EngineDocument.open(bytes)
  const { annotations } = document.page(0)
  const kinds = annotations.map((annotation) => annotation.name('Subtype'))
  const hasFilledFields = annotations.some((field) => field.dictionary('MK')?.has('BG'))
  const { signatures } = document
  document.close()
  return { bytes, kinds, hasFilledFields, signatures }
}

const isToldOfEnd = () =>
  getMessagesList(getState()).some((id) => {
    const text = `${getMessage(getState(), id)?.children}`
    return text.includes('digital signature') && text.includes(documentId)
  })

it.each([
  ['a document', undefined],
  ['a signed document', ''],
  ['a certified document', '/Reference[<</TransformMethod/DocMDP/TransformParams<</P 1>>>>]'],
])('unchanged, %s is handed out as the very file that it was', async (_, signature) => {
  const file = foreignFile(signature)
  await open(file)
  expect((await download()).bytes).toEqual(file)
  // What is hidden stays behind.
  draw(true)
  expect((await download()).bytes).toEqual(file)
})

it('markups stand behind what was signed, each once, however often the copy is marked up again', async () => {
  let file = foreignFile('')
  for (const markups of [1, 2]) {
    await open(file)
    draw()
    draw(true)
    const { bytes, kinds, signatures } = await download()
    expect(bytes.subarray(0, file.length)).toEqual(file)
    expect(kinds).toEqual(['Widget', ...Array(markups).fill('Square')])
    expect(signatures).toBe('lasting')
    expect(isToldOfEnd()).toBe(false)
    file = bytes
  }
})

it('where more has changed than its signature allows, a copy has none, and says so', async () => {
  await open(foreignFile('/Reference[<</TransformMethod/DocMDP/TransformParams<</P 2>>>>]'))
  draw()
  expect(await download()).toMatchObject({ kinds: ['Square'], signatures: 'none' })
  expect(isToldOfEnd()).toBe(true)
})

const locks = (action: string) =>
  `/Reference[<</TransformMethod/FieldMDP/TransformParams<</Action/${action}/Fields[(Address)]>>>>]`
it.each([
  ['', false],
  [locks('Include'), true],
  [locks('Exclude'), false],
])(
  'no field of a signed form hides what was written over it, unless the signature has locked it: %s',
  async (lock, hasFilledFields) => {
    const field =
      '<</Type/Annot/Subtype/Widget/FT/Tx/T(City)/Parent<</T(Address)>>/Rect[9 99 99 149]/MK<</BG[1 1 0]>>>>'
    await open(foreignFile(lock, field))
    draw(false, rectToPath({ left: 20, top: 110, right: 40, bottom: 140 }))
    expect(await download()).toMatchObject({ hasFilledFields, signatures: 'lasting' })
    expect(isToldOfEnd()).toBe(false)
  },
)

it('a copy without one of the signed pages has no signature, and says so', async () => {
  await open(foreignFile(''))
  const pageId = getDocumentPages(documentId)(getState())[1]?.id ?? ''
  await dispatch(deletePageAction({ documentId, pageId }, getDocumentHandle({ documentId })))
  expect(await download()).toMatchObject({ kinds: [], signatures: 'none' })
  expect(isToldOfEnd()).toBe(true)
})
