/*
 * Builds the add, update and delete commands for pages and posts them for one document in a single
 * request. The update and delete builders attach the revision on which a change is based, so the
 * server can refuse a stale one. postPageCommands reads the result of each command and turns a
 * refusal into an exception, so callers may treat a normal return as accepted.
 */
import { PreconditionError } from '@/core/errors'
import { sendChange } from '@/core/store/server-answers'
import { documentPagePath } from '@/services/endpoints'
import { httpPost } from '@/services/http-client'
import { type PageApiRecord, type PageRecord, pageToApi } from '../store/page-records'

/** A change of a page as the server takes it; it refuses one that was made on an older revision. */
export type PageCommand =
  | { readonly CommandType: 'AddPage'; readonly PageId: string; readonly Page: PageApiRecord }
  | {
      readonly CommandType: 'UpdatePage'
      readonly PageId: string
      readonly Page: PageApiRecord
      readonly CurrentRevision: number
    }
  | { readonly CommandType: 'DeletePage'; readonly PageId: string; readonly CurrentRevision: number }

export const addPageCommand = (page: PageRecord, documentId: string): PageCommand => ({
  PageId: page.id,
  CommandType: 'AddPage',
  Page: pageToApi(page, documentId),
})

/**
 * The revision comes from the argument, then from the page, then 1: a page that has never had a
 * revision is sent with CurrentRevision 1. Callers that merge new fields into the page must leave
 * its revision alone, since it names the state they started from.
 */
export const updatePageCommand = (
  page: PageRecord,
  documentId: string,
  revision: number | undefined = page.revision,
): PageCommand => ({
  PageId: page.id,
  CommandType: 'UpdatePage',
  Page: pageToApi(page, documentId),
  CurrentRevision: revision ?? 1,
})

export const deletePageCommand = ({ id, revision = 1 }: PageRecord): PageCommand => ({
  PageId: id,
  CommandType: 'DeletePage',
  CurrentRevision: revision,
})

/**
 * Used both for the check before a deletion is sent and for the server's own refusal, so callers
 * see one error code for both.
 */
export const lastPageError = () =>
  new PreconditionError('PRECONDITION_LAST_PAGE', 'A document needs at least one page.')

interface PageCommandResult {
  readonly success: boolean
  /**
   * Lets further fields such as errorCode be read as unknown without declaring them.
   */
  readonly [field: string]: unknown
}

interface PageCommandBody {
  readonly commands: readonly PageCommand[]
}

const post = httpPost<{ readonly pages: readonly PageCommandResult[] }, PageCommandBody>(documentPagePath)

export const aboutPages = (documentId: string) => `pages ${documentId}`

/** Rejects when the server has refused one of them. */
export async function postPageCommands(
  documentId: string,
  commands: readonly PageCommand[],
): Promise<readonly PageCommandResult[]> {
  const { pages } = await sendChange(aboutPages(documentId), () => post({ documentId }, { commands }))
  // One refused command rejects the whole call, even if others in the batch succeeded.
  if (pages.every(({ success }) => success)) return pages
  // Two people may have deleted the last two at the same time.
  if (pages.some(({ errorCode }) => errorCode === 'LastPage')) throw lastPageError()
  throw new PreconditionError(
    'PRECONDITION_PAGE_COMMANDS',
    'The pages could not be changed. Somebody else may have changed them meanwhile.',
  ).withData({ documentId, pages })
}
