import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createDeferred } from '@/core/async/calls'
import { getState, useStoreSelector } from '@/core/store/access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocuments, getDocumentEntries } from '@/documents/store/documents-slice'
import { answerRequests, refusal } from '@/services/fake-server'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { AddTagsToDocuments, readTags } from './tags-form'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

test.each([
  [' Invoice, invoice ,ARCHIVE', [], ['invoice', 'archive'], []],
  ['Work  Plan,a  b  c', [], ['work plan', 'a b  c'], []],
  ['invoice, new', ['Invoice'], ['new'], ['Invoice']],
  [',, ', ['a'], [], []],
])('"%s" beside %j adds %j', (text, present, added, repeated) =>
  expect(readTags(text, present)).toEqual({ added, repeated }),
)

const requests: [request: string, body: unknown][] = []

beforeEach(() => {
  requests.length = 0
  answerRequests((request, body) => {
    requests.push([request, body])
    return request.includes('refused') ? refusal(403) : null
  })
})

const plan = (id: string, tags: readonly string[]): DocumentRecord => ({ id, title: `Plan ${id}`, isCloud: true, tags })

function Tags({ ids }: { readonly ids: readonly string[] }) {
  const entries = useStoreSelector(getDocumentEntries)
  const documents = ids.flatMap((id) => entries[id] ?? [])
  return (
    <AddTagsToDocuments documents={documents} tags={['urgent', 'late']}>
      <button type="button">Tags</button>
    </AddTagsToDocuments>
  )
}

const isOn = (name: string) => page.getByRole('button', { name, exact: true }).element().getAttribute('aria-pressed')

test('a tag counts where all documents have it; what is refused for one of them is named, the others have it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  addDocuments([plan('a', ['urgent', 'late']), plan('refused', ['late'])])
  mount(
    <>
      <Messages />
      <Tags ids={['a', 'refused']} />
    </>,
  )
  await page.getByRole('button', { name: 'Tags' }).click()
  expect([isOn('urgent'), isOn('late')]).toEqual(['false', 'true'])
  await userEvent.keyboard('New one{Enter}')
  await expect.element(page.getByText(/The tags of "Plan refused" could not be changed/)).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveValue('New one')
  expect(requests.map(([, body]) => body)).toEqual(Array(2).fill({ AddTags: ['new one'], RemoveTags: [] }))
  await expect.element(page.getByText('Add Tags to 2 files')).toBeVisible()
  // In the order that the server's list will have, too
  expect(getDocumentEntries(getState()).a?.tags).toEqual(['late', 'new one', 'urgent'])
  await page.getByRole('button', { name: 'late', exact: true }).click()
  await expect.poll(() => isOn('late')).toBe('false')
  // It shows before it is sent.
  const removed = { AddTags: [], RemoveTags: ['late'] }
  await expect.poll(() => requests.slice(2).map(([, body]) => body)).toEqual([removed, removed])
})

test('too long a tag is refused, and the text stays to be mended', async () => {
  addDocuments([plan('b', [])])
  mount(
    <>
      <Messages />
      <Tags ids={['b']} />
    </>,
  )
  await page.getByRole('button', { name: 'Tags' }).click()
  await userEvent.keyboard(`fine,${'x'.repeat(51)}{Enter}`)
  await expect.element(page.getByText(/is too long \(max 50 characters\)/)).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveValue(`fine,${'x'.repeat(51)}`)
  expect(requests).toEqual([])
})

test('the next tag can be typed while the last one is on its way', async () => {
  const line = createDeferred<null>()
  answerRequests((request, body) => {
    requests.push([request, body])
    return line.promise
  })
  addDocuments([plan('c', [])])
  mount(<Tags ids={['c']} />)
  await page.getByRole('button', { name: 'Tags' }).click()
  await userEvent.keyboard('red{Enter}blue{Enter}')
  line.resolve(null)
  await expect.poll(() => getDocumentEntries(getState()).c?.tags).toEqual(['blue', 'red'])
})
