import { saveFile } from '@/core/files/device-files'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentKeyTitle, getDocumentUsers } from '@/documents/store/documents-slice'
import { messageError } from '@/ui/toasts/toasts-slice'
import { buildMarkupCsv, csvFileName, type ShownMarkups } from './csv-export'
import { markupUserName } from './markup-author'

const CANT_SAVE = 'export markup list'

export async function saveMarkupCsv(documentKey: DocumentKey, shown: ShownMarkups): Promise<void> {
  const state = getState()
  const people = { user: getCurrentUser(state), users: getDocumentUsers(documentKey.documentId)(state) }
  try {
    const text = buildMarkupCsv({ ...shown, authorOf: ({ annotation }) => markupUserName(annotation, people) })
    const name = csvFileName(getDocumentKeyTitle(documentKey)(state) ?? '')
    await saveFile(new File([text], name, { type: 'text/csv' }))
  } catch {
    messageError('The list of markups could not be saved.', { messageId: CANT_SAVE })
  }
}
