import { useEffect, useRef, useState } from 'react'
import { setLastDrawn } from '@/canvas/interaction/aside'
import { useUnfinishedWork } from '@/canvas/interaction/unfinished-work'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import { useCalibrationGuide } from '@/canvas/tools/calibration'
import { useCurrentPageIndex } from '@/canvas/viewport/current-page'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { dispatch, getState } from '@/core/store/access'
import { type DocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { clearPendingScaleFor } from '@/documents/store/page-scales'
import { getPageById } from '@/documents/store/pages-slice'
import { createAnnotationsWithSelection } from '@/sync/annotation-intents/page-intents'
import {
  closeScaleBanner,
  getScaleBanner,
  type ScaleBanner,
  setScaleBannerHandler,
  useScaleBanner,
} from '@/sync/annotation-intents/scale-banner'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { usePageKey, usePageKeyAt } from '../scale-bar/visible-scale'
import { applyDefaultScaleToPage } from './default-scale'
import { PageScaleForm } from './page-scale-form'

/** Goes on with what has waited for the scale. */
function finish({ changeToolAfterSubmit, pendingCreations }: ScaleBanner): void {
  if (changeToolAfterSubmit) dispatch(setCurrentTool(changeToolAfterSubmit))
  if (pendingCreations) {
    const { pageKey, annotations } = pendingCreations
    const page = getPageById(pageKey.pageId)(getState())
    const creating = page && createAnnotationsWithSelection(pageKeyOf(pageKey, page), annotations)
    // It gives way as if it hadn't waited.
    creating?.then((result) => setLastDrawn(result?.changes.add[0]?.id)).catch(reportError)
  }
  closeScaleBanner()
}

interface ContentProps {
  readonly documentKey: DocumentKey
  readonly banner: ScaleBanner
}

function Content({ documentKey, banner }: ContentProps) {
  const inView = usePageKeyAt(documentKey, useCurrentPageIndex(useViewport()))
  // Nothing scrolls below an open dialog, but a view that grows may show another page, and others may add some.
  const [pageId] = useState(banner.pageId ?? inView?.pageId ?? '')
  const pageKey = usePageKey(documentKey, pageId)
  const isGone = !pageKey
  useEffect(() => {
    if (isGone) closeScaleBanner()
  }, [isGone])
  return (
    pageKey && (
      <PageScaleForm
        pageKey={pageKey}
        prefill={banner.prefill}
        onSubmit={() => finish(banner)}
        onCancel={closeScaleBanner}
      />
    )
  )
}

/** Asks for the scale of pages whenever somebody opens the banner. One for each document on the screen */
export function PageScaleDialog({ documentKey }: { readonly documentKey: DocumentKey }) {
  const banner = useScaleBanner()
  // While the dialog fades, it shows what it has shown.
  const shown = useRef(banner)
  if (banner.open) shown.current = banner

  useCalibrationGuide()
  // First of all: what ends with the screen must still be known.
  useUnfinishedWork(() => {
    const { annotations, pageKey } = getScaleBanner().pendingCreations ?? {}
    return annotations
      ? { changes: annotations.map((after) => ({ after: { ...after, pageId: pageKey?.pageId } })) }
      : null
  })
  useEffect(() => {
    setScaleBannerHandler(applyDefaultScaleToPage)
    return () => {
      setScaleBannerHandler(undefined)
      closeScaleBanner()
      clearPendingScaleFor(documentKey)
    }
  }, [documentKey])

  return (
    <Dialog.Root open={banner.open} onOpenChange={(isOpen) => isOpen || closeScaleBanner()}>
      <Dialog.Content aria-describedby={undefined} className="w-[560px]">
        <header className="flex h-11 shrink-0 items-center justify-between pr-2 pl-5">
          <Dialog.Title>Set page scale</Dialog.Title>
          <Dialog.Close size="lg" />
        </header>
        <Content key={JSON.stringify(shown.current.prefill)} documentKey={documentKey} banner={shown.current} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
