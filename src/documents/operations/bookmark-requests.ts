import type { BookmarkFitMode } from '@/pdf-worker/contract'
import { bookmarksPath } from '@/services/endpoints'
import { httpGet, httpPost } from '@/services/http-client'
import type { BookmarkRecord } from '../store/bookmarks'

const BOOKMARK_FIT_CODES: Readonly<Record<BookmarkFitMode, number>> = {
  full: 0,
  width: 1,
  zoom: 2,
  height: 3,
  all: 4,
  rectangle: 5,
  box: 6,
  widthBox: 7,
  heightBox: 8,
}

const BOOKMARK_FIT_NAMES: Readonly<Record<BookmarkFitMode, string>> = {
  full: 'FitPage',
  width: 'FitWidth',
  zoom: 'Zoom',
  height: 'FitHeight',
  all: 'FitAll',
  rectangle: 'FitRectangle',
  box: 'FitPageBox',
  widthBox: 'FitWidthBox',
  heightBox: 'FitHeightBox',
}

// Bookmarks that were taken over from a file have the names.
const FIT_MODES = new Map<unknown, BookmarkFitMode>(
  (Object.keys(BOOKMARK_FIT_CODES) as BookmarkFitMode[]).flatMap((mode) => [
    [BOOKMARK_FIT_CODES[mode], mode],
    [BOOKMARK_FIT_NAMES[mode], mode],
  ]),
)

export interface BookmarkApiRecord extends Omit<BookmarkRecord, 'documentId' | 'pageId' | 'fitMode'> {
  readonly targetPage: string
  readonly fitMode?: number | string
}

export const bookmarkFromApi =
  (documentId: string) =>
  ({ targetPage, fitMode, ...fields }: BookmarkApiRecord): BookmarkRecord => ({
    ...fields,
    documentId,
    pageId: targetPage,
    fitMode: FIT_MODES.get(fitMode),
  })

/** Also of a few fields alone */
export function bookmarkToApi<Fields extends Partial<BookmarkRecord>>({ documentId: _known, ...bookmark }: Fields) {
  const { pageId, fitMode, scale, ...fields } = bookmark
  return {
    ...fields,
    ...(pageId !== undefined && { targetPage: pageId }),
    ...(fitMode && { fitMode: BOOKMARK_FIT_CODES[fitMode] }),
    ...(scale !== null && scale !== undefined && { scale }),
  }
}

export const BOOKMARK_ACTIONS = { ADD: 'Add', UPDATE: 'Update', DELETE: 'Delete' } as const
export type BookmarkAction = (typeof BOOKMARK_ACTIONS)[keyof typeof BOOKMARK_ACTIONS]

const getBookmarks = httpGet<{ bookmarks: readonly BookmarkApiRecord[] }>(bookmarksPath)
const postBookmarks = httpPost(bookmarksPath)

export async function fetchDocumentBookmarks(documentId: string): Promise<BookmarkRecord[]> {
  const { bookmarks } = await getBookmarks({ documentId })
  return bookmarks.map(bookmarkFromApi(documentId))
}

/** An update names the fields that change; all others stay. */
export type BookmarkChange = Partial<BookmarkRecord> & Pick<BookmarkRecord, 'id'>

export const postBookmarkActions = (
  documentId: string,
  bookmarks: readonly BookmarkChange[],
  bookmarkAction: BookmarkAction,
): Promise<unknown> =>
  postBookmarks(
    { documentId },
    bookmarks.map((bookmark) => ({ bookmarkAction, bookmark: bookmarkToApi(bookmark) })),
  )
