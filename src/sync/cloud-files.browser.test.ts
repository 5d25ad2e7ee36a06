import { expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { withRoomOnDisk } from '@/core/storage/disk-space'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { GB } from '@/core/values/numbers'
import { withDocumentData } from '@/documents/opening/document-offload'
import { keepFile } from '@/documents/opening/sample-document'
import { documentStore, putDocumentFile } from '@/documents/storage/browser-storage'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocuments } from '@/documents/store/documents-slice'
import { limitCloudFiles } from './cloud-files'
import { newCommandIds, storeCommands } from './command-store'

limitCloudFiles()

vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
setInterval(() => vi.advanceTimersByTime(1000), 10)

const keep = async (documents: readonly DocumentRecord[]) => {
  addDocuments(documents)
  for (const { id } of documents) await keepFile(id, [{}])
}
const cloud = (id: string, openedAt: number, fields: Partial<DocumentRecord> = {}): DocumentRecord => ({
  id,
  title: id,
  isCloud: true,
  fileSize: 10,
  openedAt,
  ...fields,
})
const listFiles = async () => (await documentStore.getAllKeys()).map(String).sort()

async function markUp(documentId: string) {
  const [id = ''] = newCommandIds(1)
  const pageKey = { documentId, pageId: `page of ${documentId}`, page: 1 }
  const command = { type: 'add' as const, annotation: normalizeAnnotation({ type: 'rectangle' }) }
  await storeCommands([{ id, userId: getCurrentUserId(getState()), madeAt: 1, pageKey, command }])
}

test('a full disk loses files that the server has, those first that were opened longest ago, and nothing else', async () => {
  await keep([
    cloud('in use', 1),
    cloud('with unsent markups', 2),
    cloud('new', 5),
    cloud('old', 4),
    cloud('older', 3, { fileSize: 50 }),
    { id: 'of this device', title: '' },
    { id: 'on its way', title: '', isUploading: true, sentPageIds: [] },
    { id: 'being combined', title: '', isVirtual: true },
  ])
  await putDocumentFile('page of old', 'application/pdf', new Blob(['%PDF']), 'old')
  await putDocumentFile('snapshot', 'application/pdf', new Blob(['%PDF']))
  await keepFile('of another account', [{}])
  await markUp('with unsent markups')
  const tries: string[][] = []
  const write = async () => {
    tries.push(await listFiles())
    throw new DOMException('Full', 'QuotaExceededError')
  }
  await withDocumentData({ documentId: 'in use' }, () => expect(withRoomOnDisk(write)).rejects.toThrow('Full'))
  const lost = tries.map((left) => tries[0]?.filter((id) => !left.includes(id)))
  const all = ['new', 'old', 'older', 'page of old']
  // Pictures of pages go before them, and each time, the browser may free the room a little later.
  expect(lost).toEqual([[], [], ['older'], ['older'], all, all])
})

test('as many files stay as the browser has room for twice, and at most 5 GB', async () => {
  const estimate = vi.spyOn(navigator.storage, 'estimate')
  for (const [quota, left] of [
    [100 * GB, ['second', 'third']],
    [6 * GB, ['third']],
  ] as const) {
    estimate.mockResolvedValue({ quota })
    await keep(['first', 'second', 'third'].map((id, index) => cloud(id, index, { fileSize: 2 * GB })))
    await vi.waitFor(async () =>
      expect((await listFiles()).filter((id) => ['first', 'second', 'third'].includes(id))).toEqual(left),
    )
  }
})
