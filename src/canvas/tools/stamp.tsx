import { useEffect } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { translationMatrix } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { fillStamp, placeStamp } from '../interaction/stamps'
import { canvasStampsFetch, stampForTool } from '../toolbox/stamps'
import { useDragAndDrop, useQuickClick } from '../viewport/pointer-surface/playground'
import { Creation, MIN_DRAG, useCreation } from './creation'
import { type PageToolProps, usePageTool } from './tool-base'

/** Every page in view has the tool; the first of them asks for all. */
let pagesWithTool = 0

function useSavedStamps(): void {
  useEffect(() => {
    pagesWithTool += 1
    // The presets serve those who have no account, or no connection.
    if (pagesWithTool === 1 && isSignedIn(getState())) canvasStampsFetch().catch(reportError)
    return () => {
      pagesWithTool -= 1
    }
  }, [])
}

/** A click places the chosen stamp; with a drag, it is put where it belongs first. */
export function StampTool(page: PageToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)
  useSavedStamps()

  const stampAt = (point: PagePoint): AnnotationRecord | null => {
    const parts = stampForTool(getState(), used.tool)?.annotation.childAnnotations ?? []
    return parts.length > 0 ? placeStamp(fillStamp(creation.createAnnotation(undefined), parts), point) : null
  }
  const save = (stamp: AnnotationRecord | null) =>
    creation.onAnnotationCreate(stamp, { noSelect: true }).catch(reportError)

  useDragAndDrop(
    used.surface,
    (start) => {
      const first = stampAt(start)
      let stamp = first
      return {
        move({ x, y }) {
          stamp = first && transformAnnotation(first, translationMatrix(x - start.x, y - start.y))
          creation.setCreation(stamp)
        },
        commit: () => void save(stamp),
        cancel: () => void save(null),
      }
    },
    { minDelta: MIN_DRAG },
  )
  useQuickClick(used.surface, (point) => void save(stampAt(point)), { button: 'left', minDelta: MIN_DRAG })
  return <Creation tool={used} noCursorWhileDragging />
}
