import { useMemo } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import {
  defaultIdentityScale,
  getDefaultScale,
  getPendingOrDefaultScale,
  getRecentScales,
  setPendingScaleFor,
} from '@/documents/store/page-scales'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { startCalibration } from '../page-scale-dialog/start-calibration'
import { presetChoice } from '../scale-picker/scale-options'
import { SearchableScaleInput } from '../scale-picker/searchable-scale-input'
import { SetPageScale } from './set-page-scale'
import { useAskingPage, useVisibleScale } from './visible-scale'

const BUTTON = 'h-control min-w-control justify-center gap-1.5 rounded-md px-2 text-sm'

function ScaleForNextMeasurement({ documentKey }: { readonly documentKey: DocumentKey }) {
  const defaultScale = useStoreSelector(getDefaultScale)
  const recentScales = useStoreSelector(getRecentScales)
  const identity = useStoreSelector(defaultIdentityScale)
  const chosen = useStoreSelector(getPendingOrDefaultScale(documentKey))
  const identityScale = useMemo(() => (defaultScale ? undefined : presetChoice(identity)), [defaultScale, identity])
  return (
    <SearchableScaleInput
      size="xs"
      sideOffset={9}
      className="min-w-40"
      initialScale={chosen ?? identityScale}
      {...{ defaultScale, identityScale, recentScales }}
      onSelectScale={(scale) => setPendingScaleFor(documentKey, scale)}
    />
  )
}

/** Asks for the scale before anything is measured on the page. Whoever measures at once gets the one that it shows. */
export function CalibrationBanner({ documentKey }: { readonly documentKey: DocumentKey }) {
  const { pageKey, isWanted } = useVisibleScale(useViewport(), documentKey)
  useAskingPage(pageKey, isWanted)
  if (!pageKey || !isWanted) return null
  return (
    <div className="pointer-events-none @container flex w-full justify-center">
      <section
        aria-label="Page scale"
        className="elevation-sm pointer-events-auto hidden flex-col items-center gap-2 rounded-md bg-back-100 px-3 py-1.5 text-sm text-fore-100 @min-[300px]:flex @min-[420px]:flex-row"
      >
        Start measuring at
        <div className="flex items-center gap-2">
          <ScaleForNextMeasurement documentKey={documentKey} />
          <span className="hidden text-fore-200 @min-[600px]:inline">or</span>
          <Button size={null} aria-label="Calibrate" className={BUTTON} onClick={startCalibration}>
            <QlIcon icon={ICON_DEFINITIONS.calibration} width={16} />
            <span className="hidden @min-[600px]:inline">Calibrate</span>
          </Button>
          <SetPageScale pageKey={pageKey} aria-label="More options" className={BUTTON}>
            <QlIcon icon={ICON_DEFINITIONS.selectionOptions} width={16} />
            <span className="hidden @min-[600px]:inline">More options</span>
          </SetPageScale>
        </div>
      </section>
    </div>
  )
}
