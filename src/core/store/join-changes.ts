import { isFullDisk } from '../storage/disk-space'
import { applyChanges, parseChanges } from './merge-changes'
import { inOrder, keysText, parse, rangeOf, type StateDatabase, type StoredRecord } from './stored-records'

/** The value of a record with the changes beside it; nothing when any of them is damaged: whoever loads them mends that. */
function joined(record: StoredRecord | undefined, left: readonly StoredRecord[]): { value: unknown } | undefined {
  let value = parse(record?.text)
  if (record && value === undefined) return undefined
  for (const { text } of inOrder(left)) {
    const changes = parseChanges(text)
    if (!changes) return undefined
    value = applyChanges(changes, value)
  }
  return { value }
}

async function joinInto(database: StateDatabase, keys: string[], leftKeys: string[][], keepsBackup = true) {
  const readLeft = (records: { get: (key: string[]) => Promise<StoredRecord | undefined> }) =>
    Promise.all(leftKeys.map((key) => records.get(key)))
  const stateKey = ['state', ...keys]
  const backupKey = ['backup', ...keys]
  const [record, left] = await database.transaction((records) =>
    Promise.all([records.get(stateKey), readLeft(records)]),
  )
  const result = joined(
    record,
    left.filter((one) => one !== undefined),
  )
  if (!result) return
  const text = JSON.stringify(result.value)

  // Only now, and not for long: the page waits with its own changes meanwhile.
  await database.transaction(async (records) => {
    const now = await readLeft(records)
    // Another tab has joined them already, or something has replaced them.
    if (now.some((one, index) => !one || one.leftAt !== left[index]?.leftAt)) return
    const isKept = text !== undefined
    await Promise.all([
      isKept ? records.put({ key: stateKey, text }) : records.delete(stateKey),
      isKept && keepsBackup && record ? records.put({ ...record, key: backupKey }) : records.delete(backupKey),
      ...leftKeys.map((key) => records.delete(key)),
    ])
  }, 'readwrite')
}

/** Joins the changes that lie beside the records into them. */
export async function joinChanges(database: StateDatabase): Promise<void> {
  const byRecord = new Map<string, string[][]>()
  for (const key of (await database.getAllKeys(rangeOf('left'))) as string[][]) {
    const id = keysText(key.slice(2))
    const keys = byRecord.get(id)
    if (keys) keys.push(key)
    else byRecord.set(id, [key])
  }
  for (const [id, leftKeys] of byRecord) {
    const keys = JSON.parse(id) as string[]
    await joinInto(database, keys, leftKeys).catch((failure) => {
      if (!isFullDisk(failure)) throw failure
      return joinInto(database, keys, leftKeys, false)
    })
  }
}
