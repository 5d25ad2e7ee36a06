/*
 * Turns pictures that wait to be placed into image annotations. A click does not place anything
 * itself: it hands the chosen file over with its page and point, and the picture then takes the
 * same path as one from elsewhere. The tool of each page is told of waiting pictures and takes
 * only one that is meant for its page.
 */
import { useEffect } from 'react'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { chooseFile } from '@/core/files/choose-file'
import { IMAGE_MIME_LIST } from '@/core/files/file-types'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getState } from '@/core/store/access'
import { createImageAnnotation } from '../interaction/clipboard/image-markups'
import { selectCurrentTool } from '../toolbox/current-tool'
import { handOverPicture, onPictureToPlace, type PictureToPlace, takePicture } from '../toolbox/picture-to-place'
import { useQuickClick } from '../viewport/pointer-surface/playground'
import { Creation, useCreation } from './creation'
import { type PageToolProps, usePageTool } from './tool-base'

/** A click asks for a picture and puts it there. Pictures that were dropped or chosen elsewhere come here, too. */
export function ImageTool(page: PageToolProps) {
  const { pageId: pageKey, pageIndex, viewportIndex, dimensions, canMarkup } = page
  const used = usePageTool(page)
  const creation = useCreation(used)

  // A picture with a place belongs to the page of that place, one without to the page that the
  // viewport currently shows.
  const isForThisPage = ({ at }: PictureToPlace) =>
    at ? at.pageIndex === pageIndex : used.viewport?.getCurrentItem() === viewportIndex
  const place = useStableCallback(async () => {
    // Where markup is not allowed, the picture is not even taken.
    const picture = canMarkup ? takePicture(isForThisPage) : undefined
    if (!picture) return
    const { file, at } = picture
    // Remembered before the first await, to notice afterwards whether the tool has changed.
    const toolId = selectCurrentTool(getState())
    try {
      const fields = creation.createAnnotation(undefined)
      const annotation = await createImageAnnotation({ ...fields, file, point: at?.point, pageKey, dimensions })
      // The next stroke of whoever has taken a pen meanwhile would drag it.
      await creation.saveCreation(annotation, { noSelect: selectCurrentTool(getState()) !== toolId })
    } catch (failure) {
      // The user has been told why.
      reportError(failure)
    }
  })
  useEffect(() => {
    // A picture may have been handed over before this tool was mounted, so it looks once at once
    // and then at every notice.
    void place()
    return onPictureToPlace(() => void place())
  }, [place])

  useQuickClick(
    used.surface,
    async (point) => {
      if (!canMarkup) return
      const file = await chooseFile(IMAGE_MIME_LIST.join())
      // The point is that of the click, however long the choice of the file took. Closing the
      // chooser without a file changes nothing.
      if (file) handOverPicture({ file, at: { pageIndex, point } })
    },
    { button: 'left' },
  )
  return <Creation tool={used} />
}
