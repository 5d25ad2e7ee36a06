/*
 * Makes a link in one drag or two. The first drag gives the link's own area, which is kept in
 * local state while the dialog asks for the target; a typed address saves it at once. If the
 * target is an area, the link moves to the choice shared by the tools of all pages, so that the
 * second drag can happen on another page. That page's tool builds the address, saves the link on
 * the page it came from and leads the view back there. A choice with onEnd belongs to a link that
 * exists already, and its address goes to that callback instead.
 */
import { Suspense, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { getState } from '@/core/store/access'
import { buildHyperlinkUri } from '@/documents/store/page-links'
import { getPageById } from '@/documents/store/pages-slice'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { abortContentSnapping } from '../interaction/snapping/compute-snapping'
import { snapValueOf } from '../interaction/snapping/snap-result'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import {
  getLinkAreaChoice,
  type LinkAreaChoice,
  setLinkAreaChoice,
  useLinkAreaChoice,
} from '../toolbox/link-area-choice'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { Creation, type Drawn, MIN_DRAG, mapDrawn, useCreation } from './creation'
import { snapDragPath } from './lines'
import { rectanglePath } from './rectangle'
import { type PageToolProps, usePageTool } from './tool-base'
import { HyperlinkDialog } from './tool-dialogs'

const drawArea = snapDragPath(rectanglePath, { angle: true })

/** Draws the area of a link, asks where it is to lead, and has a target area drawn where that is an area, too. */
export function HyperlinkTool(page: PageToolProps) {
  const { pageId: pageKey, pageIndex } = page
  const used = usePageTool(page, {
    onEscape() {
      // Read before drop() clears the shared choice, because onEnd and the way back still need it.
      const waiting = getLinkAreaChoice()
      if (waiting) {
        drop()
        // Without an address, this says that the choice was given up.
        waiting.onEnd?.()
        goToLink(waiting)
      }
      // True means that Escape has been used up and the tool stays in hand.
      return waiting !== null
    },
  })
  const creation = useCreation(used)
  const [link, setLink] = useState<AnnotationRecord | null>(null)
  const viewer = used.viewport?.viewer
  useClickSelect(used.interaction)

  // Clears the drawing, the question and the shared choice together. It does not tell onEnd;
  // whoever calls it has to do that.
  const drop = () => {
    creation.setCreation(null)
    setLink(null)
    setLinkAreaChoice(null)
  }

  // The choice comes as an argument since drop() has emptied the shared one by the time it is
  // used. Its pageKey wins over this page's, as the link may have been drawn elsewhere.
  const save = (record: AnnotationRecord, uri: string, choice?: LinkAreaChoice) => {
    drop()
    if (choice?.onEnd) return choice.onEnd(uri)
    return creation.saveCreation({ ...record, uri }, { pageKey: choice?.pageKey ?? pageKey }).catch(reportError)
  }

  const goToLink = ({ pageKey: { pageId: linkPageId } }: LinkAreaChoice) => {
    const page = getPageById(linkPageId)(getState())
    // On the link's own page, the view stays as it is.
    if (page && linkPageId !== pageKey.pageId) viewer?.go({ page, fit: 'full' })
  }

  /** The target of a link that waits for it */
  const finishChoice = (area: AnnotationRecord, choice: LinkAreaChoice) => {
    // The area serves only to build the address; it is not saved.
    const uri = buildHyperlinkUri({ type: 'area', annotation: { ...area, pageId: pageKey.pageId } })
    if (uri) void save(choice.link, uri, choice)
    goToLink(choice)
  }

  useDragAndDrop(
    used.surface,
    (start) => {
      const map = drawArea(start, used)
      // Read once when the drag starts, so one drag is either a link's own area or a target from
      // beginning to end.
      const choice = getLinkAreaChoice()
      const toMarkup = (path: Parameters<typeof creation.createAnnotation>[0]) =>
        creation.createAnnotation(path, choice ? { linkStyle: 0 } : {})
      let drawn: Drawn<AnnotationRecord | null> = null
      return {
        move(at) {
          drawn = mapDrawn(map(at), (path) => path && toMarkup(path))
          creation.setCreation(drawn)
        },
        commit() {
          // commit() gets no position, so the result of the last move counts. Without a move or a
          // path there is no area, and the preview is removed.
          const area = snapValueOf(drawn)
          if (!area) creation.setCreation(null)
          else if (choice) finishChoice(area, choice)
          else {
            // The drag ends in a dialog here, so snapping is stopped and its result cleared first.
            // The drawn area stays in view behind the question.
            abortContentSnapping()
            used.interaction.transform.setSnapping(null)
            setLink(area)
          }
        },
        // A link goes on waiting for its area while two fingers move the view.
        cancel: () => creation.setCreation(null),
      }
    },
    { minDelta: MIN_DRAG },
  )

  const chooseArea = (pageNumber: number) => {
    if (!link) return
    const closeMessage = messageSuccess('Draw a selection around the area you want the link to go.', {
      timeout: 'none',
    })
    // From here on, the link is drawn from the shared choice, so the preview of the drag has to
    // go.
    creation.setCreation(null)
    setLink(null)
    setLinkAreaChoice({ link, pageKey, closeMessage: () => closeMessage?.() })
    // Page numbers count from 1 and indexes from 0: page 3 chosen on the first page compares 2
    // with 0, and the view goes to index 2.
    if (pageNumber - 1 !== pageIndex) viewer?.go({ index: pageNumber - 1, fit: 'full' })
  }
  const choice = useLinkAreaChoice()
  // One that exists already is drawn with the others.
  const waiting = choice?.pageKey.pageId === pageKey.pageId && !choice.onEnd ? choice.link : null
  return (
    <>
      <Creation
        tool={used}
        iconOf={choice ? 'rectangle' : undefined}
        beforeChildren={waiting && <AnnotationRenderer annotation={waiting} />}
      />
      {link && (
        <Suspense>
          <HyperlinkDialog
            pageKey={pageKey}
            pageCount={viewer?.getPages().length ?? 1}
            currentPage={pageIndex + 1}
            onClose={drop}
            onSubmit={(uri) => void save(link, uri)}
            onSelectArea={chooseArea}
          />
        </Suspense>
      )}
    </>
  )
}
