import { type Call, type Caller, forAccounts, type Routes, withoutToken } from '../http/call'
import { ApiFailure, forbidden, invalid, notFound } from '../http/failures'
import { isId } from '../http/field-checks'
import { MAX_FILE, receiveUpload } from '../http/uploads'
import { avatarFileId, isAvatarFile } from '../identity/avatars'
import { findReadable } from './file-rights'
import { isPicture } from './file-types'
import type { FileStore, StoredFile } from './store'

const MAX_PICTURE = 50 * 2 ** 20

/**
 * Keeps the bytes of an id for good: whoever shows them may rely on that. The same bytes are taken again, and their
 * sender may read the file from then on. Others replace it only while nobody else knows it.
 */
export async function storeResource(
  { db, files, caller }: Pick<Call, 'db' | 'files'> & { caller: Caller },
  id: string,
  put: (files: FileStore) => Promise<StoredFile>,
): Promise<void> {
  if (!isId(id) || isAvatarFile(id)) throw invalid('This is no id.')
  const { hash, size, type } = await put(files)
  if (isPicture(type) && size > MAX_PICTURE) throw new ApiFailure(413)
  await db.transaction().execute(async (transaction) => {
    await transaction
      .insertInto('files')
      .values({ id, hash, size, type, sender_id: caller.id })
      .onConflict((conflict) => conflict.doNothing())
      .execute()
    const known = await transaction
      .selectFrom('files')
      .select(['hash', 'sender_id'])
      .where('id', '=', id)
      .forUpdate()
      .executeTakeFirstOrThrow()
    if (known.hash !== hash) {
      const use = await transaction.selectFrom('file_uses').select('item').where('file_id', '=', id).limit(1).execute()
      const others = await transaction
        .selectFrom('file_readers')
        .select('user_id')
        .where('file_id', '=', id)
        .where('user_id', '!=', caller.id)
        .limit(1)
        .execute()
      if (known.sender_id !== caller.id || use.length > 0 || others.length > 0) throw new ApiFailure(409)
      await transaction.updateTable('files').set({ hash, size, type }).where('id', '=', id).execute()
    }
    await transaction
      .insertInto('file_readers')
      .values({ file_id: id, user_id: caller.id })
      .onConflict((conflict) => conflict.doNothing())
      .execute()
    // What this person has named already now has its picture.
    await transaction
      .updateTable('file_uses')
      .set({ waits_for: null })
      .where('file_id', '=', id)
      .where('waits_for', '=', caller.id)
      .execute()
  })
}

const HEADERS = {
  'X-Content-Type-Options': 'nosniff',
  'Content-Security-Policy': 'sandbox',
  'Cross-Origin-Resource-Policy': 'cross-origin',
}

function readRange(header: string | null, size: number): { start: number; end: number } | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : undefined
}

/** The page keeps what it has fetched, until its user signs out. The browser's own copies would stay for whoever comes next. */
async function sendFile({ files, request }: Call, hash: string, size: number, type: string): Promise<Response> {
  const range = readRange(request.headers.get('Range'), size)
  const body = await files.read(hash, range)
  const length = range ? range.end - range.start + 1 : size
  const headers = {
    ...HEADERS,
    'Content-Type': type,
    'Content-Length': String(length),
    'Accept-Ranges': 'bytes',
    ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
  }
  return new Response(body, { status: range ? 206 : 200, headers })
}

export const resourceRoutes: Routes = {
  'POST /api/v1/resources/:resourceId': forAccounts((call) =>
    receiveUpload(call, (file) =>
      storeResource(call, call.params.resourceId ?? '', (files) => files.put(file, MAX_FILE, call.caller.id)),
    ),
  ),
  'GET /api/v1/resources/:resourceId': forAccounts(async ({ db, params, caller, addresses }) => {
    const { resourceId = '' } = params
    if (!(await findReadable(db, caller.id, [resourceId])).has(resourceId)) throw notFound()
    return { uri: addresses.make({ by: caller.id, fileId: resourceId }) }
  }),
  'GET /files/people/:secret': withoutToken(async (call) => {
    const id = avatarFileId(call.params.secret ?? '')
    const file = await call.db
      .selectFrom('files')
      .innerJoin('file_uses', 'file_id', 'id')
      .select(['hash', 'size', 'type'])
      .where('id', '=', id)
      .where('item', '=', 'avatar')
      .executeTakeFirst()
    if (!file) throw notFound()
    const answer = await sendFile(call, file.hash, file.size, file.type)
    answer.headers.set('Cache-Control', 'private, max-age=86400')
    return answer
  }),
  'GET /files/:fileId': withoutToken(async (call) => {
    const { fileId = '' } = call.params
    const signed = call.addresses.read(fileId, call.query)
    if (!signed || !(await findReadable(call.db, signed.by, [fileId])).has(fileId)) throw forbidden()
    const file = await call.db
      .selectFrom('files')
      .select(['hash', 'size', 'type'])
      .where('id', '=', fileId)
      .executeTakeFirstOrThrow()
    if (signed.page === undefined || isPicture(file.type)) return sendFile(call, file.hash, file.size, file.type)
    try {
      const png = await call.pictures.read(file.hash, signed.page, signed.by, signed.rotation)
      return new Response(Buffer.from(png), { headers: { ...HEADERS, 'Content-Type': 'image/png' } })
    } catch {
      throw notFound()
    }
  }),
}
