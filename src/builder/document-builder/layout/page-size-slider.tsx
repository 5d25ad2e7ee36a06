import { Slider } from '@/ui/kit/slider'
import { useBuilder } from '../builder-state'
import { BUILDER_COLUMN_WIDTHS } from '../modes'

export interface GridSize {
  readonly columnWidth: number
  readonly resize: (width: number, isFinal: boolean) => void
}

export function PageSizeSlider({ columnWidth, resize, className }: GridSize & { readonly className?: string }) {
  const { pageIds } = useBuilder()
  const { min, max } = BUILDER_COLUMN_WIDTHS
  return (
    <Slider
      {...{ min, max, className }}
      label="Size of the pages"
      value={columnWidth}
      onChange={resize}
      disabled={pageIds.length === 0}
    />
  )
}
