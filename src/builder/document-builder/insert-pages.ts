import { getState } from '@/core/store/access'
import { getPageById } from '@/documents/store/pages-slice'
import { openNewDocumentDialog } from '../new-document/open-dialog'
import type { Builder } from './builder-state'

/** Lets the user choose blank pages, or those of a template, and their place: behind the given page, if there is one. */
export function askForNewPages({ ranges, addFiles }: Builder, behind?: string): void {
  openNewDocumentDialog({
    newPages: {
      ranges: ranges.map((range) => ({
        title: getPageById(range.pageIds[0] ?? '')(getState())?.documentBuilderData?.title ?? '',
        pages: range.pageIds.map((id, index) => ({ id, label: `Page ${range.startPageNumber + index}` })),
      })),
      ...(behind !== undefined && { place: { placement: 'after', pageId: behind } }),
      onCreate: (file, place) => addFiles([file], place),
    },
  })
}
