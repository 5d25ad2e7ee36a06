import { Suspense, useState } from 'react'
import { lineAtPoint } from '../interaction/text-geometry'
import { getCachedPageText } from '../pages/rasters/page-text'
import { useQuickClick } from '../viewport/pointer-surface/playground'
import { Base, type PageToolProps, usePageTool } from './tool-base'
import { BookmarkDialog } from './tool-dialogs'

/** A click bookmarks the page, by default under the words that were clicked. */
export function BookmarkTool(page: PageToolProps) {
  const { pageId: pageKey, pageIndex } = page
  const used = usePageTool(page)
  const [title, setTitle] = useState<string | null>(null)
  useQuickClick(
    used.surface,
    async (at) => {
      // A page whose text can't be read can be bookmarked all the same.
      const text = await Promise.resolve(getCachedPageText(pageKey.pageId)).catch(() => undefined)
      const [line] = (text && lineAtPoint(text, at)) ?? []
      setTitle(line?.text.trim() ?? '')
    },
    { button: 'left' },
  )
  return (
    <>
      <Base tool={used} />
      {title !== null && (
        <Suspense>
          <BookmarkDialog
            documentKey={pageKey}
            pageCount={used.viewport?.viewer.getPages().length ?? 1}
            currentPage={pageIndex + 1}
            title={title}
            onClose={() => setTitle(null)}
          />
        </Suspense>
      )}
    </>
  )
}
