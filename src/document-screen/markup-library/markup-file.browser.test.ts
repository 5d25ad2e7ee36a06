import { beforeEach, expect, it, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { downloadBlob } from '@/core/files/downloads'
import { unzipFile, zipFiles } from '@/core/files/zip-files'
import { getState } from '@/core/store/access'
import { getAnnotationResourceBlob } from '@/documents/annotations/resources'
import { createMarkupFromAnnotations, deleteMarkups } from '@/sync/markup-library/library-changes'
import { keepLibraryFile } from '@/sync/markup-library/markup-files'
import { getMarkups, type LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { exportMarkups, importMarkupLibraryFile } from './markup-file'

vi.mock(import('@/core/files/downloads'), async (load) => ({ ...(await load()), downloadBlob: vi.fn() }))

const library = () => Object.values(getMarkups(getState()))
const messages = () => Object.values(getState().messages.collection).map(({ children }) => String(children))

beforeEach(() => {
  deleteMarkups(library().map(({ id }) => id))
  vi.mocked(downloadBlob).mockClear()
})

const PICTURE = new Blob([Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3)], {
  type: 'image/png',
})

async function savePicture(name: string): Promise<LibraryMarkup> {
  const reference = await keepLibraryFile('picture', PICTURE)
  const image = normalizeAnnotation({ type: 'image', resourceReferences: [reference] })
  return createMarkupFromAnnotations({
    name,
    tags: ['Site'],
    annotations: [image, normalizeAnnotation({ type: 'line' })],
  })
}

it('hands markups on with their pictures, and takes them in once', async () => {
  const saved = await savePicture('Sign')
  await exportMarkups([saved.id])
  const [file, name] = vi.mocked(downloadBlob).mock.calls[0] ?? []
  expect(name).toMatch(/^\d{4}-\d\d-\d\d Markups\.quillorymarkups$/)
  if (!file) throw new Error('nothing was exported')
  expect(await importMarkupLibraryFile(file)).toEqual([])

  deleteMarkups([saved.id])
  const [imported] = await importMarkupLibraryFile(file)
  expect(imported).toMatchObject({
    name: 'Sign',
    tags: ['Site'],
    eTag: saved.eTag,
    annotations: [{ type: 'image' }, { type: 'line' }],
  })
  const { key = '' } = imported?.annotations[0]?.resourceReferences?.[0] ?? {}
  const picture = await getAnnotationResourceBlob(key)
  expect([picture?.type, picture?.size]).toEqual(['image/png', PICTURE.size])
  expect(library()).toEqual([imported])
})

const archive = (content: unknown) =>
  zipFiles([
    { name: 'markups.json', content: new Blob([typeof content === 'string' ? content : JSON.stringify(content)]) },
  ])

const line = { type: 'Line', annotationId: 'a', zOrder: 0, vertices: [] }
const nested = `${'{"type":"Stamp","childAnnotations":['.repeat(20_000)}${']}'.repeat(20_000)}`

it.each<[string, () => Promise<Blob>, string]>([
  ['no archive', async () => new Blob(['PK, not really']), 'Malformed zip'],
  ['cut off', async () => (await archive({ version: 1, markups: [] })).slice(0, 60), 'Malformed zip'],
  ['another text', () => archive('[]'), 'Malformed zip'],
  ['a later version', () => archive({ version: 2, markups: [] }), 'Unsupported version'],
])('refuses what it can’t read: %s', async (_, file, reason) => {
  await expect(importMarkupLibraryFile(await file())).rejects.toThrow(reason)
})

it('takes in the sound markups of a damaged file, and says what is wrong with the others', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  await exportMarkups([(await savePicture('Sound')).id])
  const [file] = vi.mocked(downloadBlob).mock.calls[0] ?? []
  const text = await (await unzipFile(file as Blob, { entries: 9, bytes: 1e6 })).get('markups.json')?.text()
  const { markups } = JSON.parse(text ?? '')
  deleteMarkups(library().map(({ id }) => id))
  const damaged = [
    {
      ...markups[0],
      eTag: 'other',
      tags: 7,
      annotations: markups[0].annotations.map((one: object) => ({
        ...one,
        resourceReferences: ['../../me', 'nowhere'],
      })),
    },
    { name: '', annotations: [line] },
    { name: 'Link', annotations: [{ type: 'Hyperlink' }] },
    { name: 'Nothing in it', annotations: [] },
    { annotations: 'none' },
    null,
  ]
  const content = JSON.stringify({ version: 1, markups: damaged }).replace(
    /\]\}$/,
    `,{"name":"Deep","__proto__":{"a":1},"annotations":[${nested}]}]}`,
  )
  const imported = await importMarkupLibraryFile(await archive(content))
  expect(imported.map(({ name, tags }) => [name, tags])).toEqual([['Sound', []]])
  expect(imported[0]?.annotations[0]?.resourceReferences).toEqual([])
  expect(messages()).toEqual(
    expect.arrayContaining([
      'Import failed: 1 markup(s) are missing a name.',
      'Import failed: 1 markup(s) contain unsupported annotations (Hyperlink).',
    ]),
  )
})
