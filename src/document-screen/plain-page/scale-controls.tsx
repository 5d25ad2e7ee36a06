import type { DocumentKey } from '@/core/values/document-keys'
import { PageScaleDialog } from '../scales/page-scale-dialog/page-scale-dialog'
import { CalibrationBanner } from '../scales/scale-bar/calibration-banner'
import { PageScaleBar } from '../scales/scale-bar/page-scale-bar'
import { useMarkupToolbarHeight } from '../toolbars/markup-toolbar/markup-toolbar'
import { BAR_HEIGHT } from './bar'

/** What the pages' scales have over the pages: the question for one at the top, the scale itself at the bottom */
export function ScaleControls({ documentKey }: { readonly documentKey: DocumentKey }) {
  const top = BAR_HEIGHT + useMarkupToolbarHeight() + 12
  return (
    <>
      <div className="dark pointer-events-none absolute inset-x-3 z-10" style={{ top }}>
        <CalibrationBanner documentKey={documentKey} />
      </div>
      <div className="dark pointer-events-none absolute inset-x-3 bottom-3 z-10 flex">
        <PageScaleBar documentKey={documentKey} />
      </div>
      <PageScaleDialog documentKey={documentKey} />
    </>
  )
}
