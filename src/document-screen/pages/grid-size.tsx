import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { SizeSlider } from '@/ui/kit/size-slider'
import { canResizePagesOverview, PAGES_OVERVIEW_SIZES, PAGES_PADDING } from './grid-layout'

const SETTING = 'pagesOverviewGridSize'

/** How wide a column of the pages panel is at least. It stays on this device. */
export function usePagesOverviewGridSize(): readonly [size: number, setSize: (size: number) => void] {
  const stored = useStoreSelector(selectUserLocalSetting(SETTING))
  const size = typeof stored === 'number' ? stored : PAGES_OVERVIEW_SIZES.default
  return [size, (next) => dispatch(setUserLocalSetting(SETTING, next))]
}

interface GridSizeSliderProps {
  readonly documentKey: DocumentKey
  /** Of the panel, in pixels */
  readonly panelWidth: number
  readonly className?: string
}

/** Beside the title of the pages panel where there is room, else below the pages */
export function GridSizeSlider({ documentKey, panelWidth, className }: GridSizeSliderProps) {
  const pageCount = useStoreSelector((state) => getDocumentPageIds(documentKey)(state).length)
  const [size, setSize] = usePagesOverviewGridSize()
  const { min, max, step } = PAGES_OVERVIEW_SIZES
  return (
    <SizeSlider
      label="Size of the thumbnails"
      value={size}
      onValueChange={setSize}
      {...{ min, max, step, className }}
      disabled={!canResizePagesOverview(panelWidth - 2 * PAGES_PADDING, pageCount)}
    />
  )
}
