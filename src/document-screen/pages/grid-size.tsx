import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { Slider } from '@/ui/kit/slider'
import { useSidePanel } from '../panels/side-panel/side-panel-context'
import { canResizePagesOverview, PAGES_OVERVIEW_SIZES, PAGES_PADDING } from './grid-layout'

const SETTING = 'pagesOverviewGridSize'

/** How wide a column of the pages panel is at least. It stays on this device. */
export function usePagesOverviewGridSize(): readonly [size: number, setSize: (size: number) => void] {
  const stored = useStoreSelector(selectUserLocalSetting(SETTING))
  const size = typeof stored === 'number' ? stored : PAGES_OVERVIEW_SIZES.default
  return [size, (next) => dispatch(setUserLocalSetting(SETTING, next))]
}

interface PagesPanelPartProps {
  readonly documentKey: DocumentKey
}

const usePageCount = ({ documentKey }: PagesPanelPartProps) =>
  useStoreSelector((state) => getDocumentPageIds(documentKey)(state).length)

function GridSizeSlider({ pageCount, className }: { readonly pageCount: number; readonly className: string }) {
  const [size, setSize] = usePagesOverviewGridSize()
  const { containerWidth } = useSidePanel()
  const { min, max, step } = PAGES_OVERVIEW_SIZES
  return (
    <Slider
      label="Size of the thumbnails"
      value={size}
      onChange={setSize}
      {...{ min, max, step, className }}
      disabled={!canResizePagesOverview(containerWidth - 2 * PAGES_PADDING, pageCount)}
    />
  )
}

/** The slider stands in the header of a panel of this width, else below the pages. */
const WIDE = 280

export function PagesHeaderSlider(props: PagesPanelPartProps) {
  const pageCount = usePageCount(props)
  const isWide = useSidePanel().containerWidth >= WIDE
  return isWide && pageCount > 0 && <GridSizeSlider pageCount={pageCount} className="mx-2 w-16" />
}

export function PagesFooterSlider(props: PagesPanelPartProps) {
  const pageCount = usePageCount(props)
  const isWide = useSidePanel().containerWidth >= WIDE
  if (isWide || pageCount === 0) return null
  return (
    <footer className="shrink-0 border-fore-500 border-t px-4 py-2">
      <GridSizeSlider pageCount={pageCount} className="w-full" />
    </footer>
  )
}

export const PageCount = (props: PagesPanelPartProps) => (
  <span className="font-normal text-fore-200 tabular-nums">({usePageCount(props)})</span>
)
