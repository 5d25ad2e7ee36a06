import { useCurrentPageIndex, useThrottledViewportScale } from '@/canvas/viewport/current-page'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { readNumber } from '@/core/values/numbers'
import { pluralize } from '@/core/values/text'
import { Input } from '@/ui/kit/input/input'
import { useTypedText } from '@/ui/kit/input/typed-text'
import { Slider } from '@/ui/kit/slider'

/** As many small zooms have room on the slider as large ones. */
const BASE = 1000
const toPosition = (ratio: number) => Math.log((BASE - 1) * ratio + 1) / Math.log(BASE)
const toRatio = (position: number) => (BASE ** position - 1) / (BASE - 1)

/** The page that is seen, to be typed over, and the zoom */
export function ViewerControls({ pageCount }: { readonly pageCount: number }) {
  const viewport = useViewport()
  const page = useCurrentPageIndex(viewport) + 1
  const scale = useThrottledViewportScale(viewport)
  const { typed, type, leaving } = useTypedText((text) => {
    const wanted = Math.trunc(readNumber(text))
    if (wanted >= 1 && wanted <= pageCount) viewport?.viewer.go(wanted - 1)
  })
  return (
    <div className="absolute inset-x-0 bottom-0 flex h-12 items-center justify-between gap-4 border-t border-fore-500 bg-back-100 px-4 text-sm">
      <span className="flex items-center gap-2 whitespace-nowrap text-fore-200">
        <Input
          aria-label="Page"
          inputMode="numeric"
          size="xs"
          variant="outline"
          ghost
          className="text-center"
          style={{ width: pageCount > 1000 ? 64 : pageCount > 100 ? 48 : 36 }}
          value={typed ?? String(page)}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onValueChange={type}
          {...leaving}
        />
        / {pageCount} {pluralize('page', pageCount)}
      </span>
      <Slider
        label="Zoom"
        className="w-[120px]"
        min={0}
        max={1}
        step={0.01}
        value={toPosition(viewport?.getScaleRatio() ?? 0)}
        valueText={`${Math.round(scale * 100)} %`}
        onChange={(position) => viewport?.zoomToRatio(toRatio(position), undefined, { duration: 0 })}
      />
    </div>
  )
}
