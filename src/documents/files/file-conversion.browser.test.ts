import { beforeEach, describe, expect, it, vi } from 'vitest'
import { setWholeState, store } from '@/core/store/store'
import { samplePdf } from '@/engine/sample-pdf'
import { xhrUpload } from '@/services/upload-requests'
import { startOwnWorker } from '../worker/own-worker'
import { convertFileToPdf, pdfToImages } from './file-conversion'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock('@/services/upload-requests', async (importOriginal) => ({
  ...(await importOriginal<typeof import('@/services/upload-requests')>()),
  xhrUpload: vi.fn(),
}))
const upload = vi.mocked(xhrUpload)

function answer(status: number, body: string) {
  const fields = { status, statusText: '', response: new Blob([body]), getResponseHeader: () => null }
  const request = Object.create(
    XMLHttpRequest.prototype,
    Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, { value }])),
  )
  upload.mockImplementation((_url, _body, { onSuccess, onFail }) => {
    const event = { target: request } as ProgressEvent
    if (status < 300) onSuccess?.(event)
    else onFail?.(event)
    return () => undefined
  })
}

const file = (name: string, type: string, parts: BlobPart[] = ['x']) => new File(parts, name, { type })
const signIn = (authToken: string | null) => setWholeState({ ...store.getState(), authToken })

beforeEach(() => {
  upload.mockReset()
  signIn(null)
})

describe('a file on its way to PDF', () => {
  it('comes back as it is when it is one', async () => {
    const pdf = file('a.pdf', 'application/pdf')
    expect(await convertFileToPdf(pdf)).toBe(pdf)
    await expect(convertFileToPdf(file('a', ''))).rejects.toThrow('mimeType is missing from file: a and fromExtension')
    expect(upload).not.toHaveBeenCalled()
  })

  it.each([
    ['key', 'https://api.test/v1/documents/convert', 'Authorization'],
    [null, 'https://api.test/v1/documents/convert/public', undefined],
  ])('goes to the server in the name of whoever is there (%s)', async (token, address, header) => {
    signIn(token)
    answer(200, 'pdf')
    const converted = await convertFileToPdf(file('Notes.txt', 'text/plain'))
    expect([converted.name, converted.type, await converted.text()]).toEqual(['Notes.pdf', 'application/pdf', 'pdf'])
    const [url, body, options] = upload.mock.calls[0] ?? []
    expect(url).toBe(address)
    expect(Object.keys(options?.headers ?? {})).toEqual(['X-CorrelationId', ...(header ? [header] : [])])
    expect((body as FormData).get('data')).toBe('{"from":"txt","to":"pdf","tool":"sautinsoft"}')
  })

  it.each([
    [429, '', 'Rate limit exceeded'],
    [422, '', 'Unsupported file type or invalid file size'],
    [400, '{"errors":[{"errorCode":"Unsupported"}]}', 'Unsupported file type'],
    [400, '{"errors":[{"errorCode":"Invalid"}]}', 'File size exceeds the limit'],
    [502, '<html>', 'Unknown error response'],
  ])('says why the server refuses it: %i %s', async (status, body, message) => {
    answer(status, body)
    await expect(convertFileToPdf(file('a.docx', 'application/msword'))).rejects.toThrow(message)
  })
})

it('turns each page into a picture', async () => {
  const pages = [{ content: '1 0 0 rg 0 0 200 300 re f' }, {}, {}]
  const onProgress = vi.fn()
  const { sdk, end } = startOwnWorker()
  const { files } = await pdfToImages(file('report.pdf', 'application/pdf', [samplePdf(pages)]), {
    sdk,
    toExtension: 'jpg',
    onProgress,
  })
  expect(files.map(({ name }) => name)).toEqual([1, 2, 3].map((page) => `report.pdf-page${page}of3.jpg`))
  expect(onProgress.mock.calls.flat()).toEqual([0, 1 / 3, 2 / 3])
  const picture = await createImageBitmap(files[0] ?? new Blob())
  expect([files[0]?.type, picture.width, picture.height]).toEqual(['image/jpeg', 555, 833])
  const single = await pdfToImages(file('plan.pdf', 'application/pdf', [samplePdf([{}])]), { sdk, toExtension: 'bmp' })
  expect(single.files.map(({ name, type }) => [name, type])).toEqual([['plan.bmp', 'image/bmp']])
  end()
})
