import { type ComponentProps, memo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { PageRecord } from '@/documents/store/page-records'
import { getPageById } from '@/documents/store/pages-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import type { WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { LongName } from '@/ui/kit/long-name'
import { cx } from '@/ui/style/class-names'
import { getPageThumbnailSize, interpolateByGridSize } from '../modes'
import { describeRange, type PageCard, sourcePageNumber } from '../page-ranges'
import { PagePicture } from './page-picture'
import { SOURCE_LOOKS } from './source-looks'

/** A finger that rests so long takes the page along; one that moves at once scrolls. */
const HOLD_MS = 300
/** Pixels above the picture */
const TOP = 14
/** Pixels of name and number below it */
const CAPTION = 46

export interface CardSize {
  readonly width: number
  readonly height: number
  /** Of the square that each picture fits in */
  readonly side: number
  /** Pixels from the top: what acts on the page stands there. */
  readonly middle: number
}

/** All cards are as high as the tallest page needs. */
export function findCardSize(width: number, pages: readonly PageRecord[]): CardSize {
  const side = width * (width < 200 ? 0.85 : 0.9)
  const heights = pages.map(({ dimensions }) => (dimensions ? getPageThumbnailSize(dimensions, side).height : 0))
  const picture = heights.reduce((tallest, height) => Math.max(tallest, height), side / 3)
  return { width, side, height: TOP + picture + CAPTION, middle: TOP + picture / 2 }
}

interface CardButtonProps extends ComponentProps<'button'> {
  readonly label: string
  readonly size: number
}

/** Keys reach the same through the selection: the whole grid is one stop for Tab. */
export const CardButton = ({ label, size, className, onClick, onPointerDown, ...rest }: CardButtonProps) => (
  <button
    type="button"
    tabIndex={-1}
    title={label}
    aria-label={label}
    className={cx(
      'grid cursor-pointer place-items-center rounded-full border border-fore-400 bg-back-100 text-fore-100 hover:bg-back-300',
      // The mark stays small, and what a finger can hit grows.
      'relative after:absolute after:-inset-1.5 pointer-coarse:after:-inset-2.5',
      className,
    )}
    style={{ width: size, height: size }}
    {...rest}
    // The card below neither moves nor hears of it.
    onPointerDown={(event) => {
      event.stopPropagation()
      onPointerDown?.(event)
    }}
    onClick={(event) => {
      event.stopPropagation()
      onClick?.(event)
    }}
  />
)

type SelectionState = 'all' | 'some' | 'none'

function SelectIndicator({ state, size }: { readonly state: SelectionState; readonly size: number }) {
  const isChosen = state !== 'none'
  return (
    <span
      className={cx(
        'absolute top-1.5 left-1.5 grid place-items-center rounded-full ring-2',
        isChosen ? 'bg-ink-400 text-white ring-white dark:ring-back-100' : 'bg-back-100 text-fore-300 ring-fore-500',
      )}
      style={{ width: size, height: size }}
    >
      <QlIcon icon={state === 'some' ? ICON_DEFINITIONS.minus : ICON_DEFINITIONS.check} width={size / 2} />
    </span>
  )
}

interface PageCardViewProps extends Partial<WalkedEntry> {
  readonly card: PageCard
  readonly documentId: string
  readonly size: CardSize
  readonly selection: SelectionState
  readonly hasMark: boolean
  readonly hasColor: boolean
  /** Shows all pages of a range, or folds them. */
  readonly onExpand?: ((card: PageCard) => void) | undefined
}

/** A page, or a range of pages as a stack. The grid hears the clicks. */
export const PageCardView = memo(function PageCardView(props: PageCardViewProps) {
  const { card, documentId, size, selection, hasMark, hasColor, onExpand } = props
  const page = useStoreSelector(getPageById(card.id))
  if (!page) return null
  const { range, isExpanded } = card
  const { title = '' } = page.documentBuilderData ?? {}
  const numbers = isExpanded ? `${sourcePageNumber(page)}` : describeRange(range)
  const control = interpolateByGridSize(size.width, 20, 24)
  const stack = isExpanded ? 0 : range.pageIds.length > 2 ? 2 : 1
  const isFirst = card.id === range.pageIds[0]
  const isEnd = range.pageIds.length > 1 && (isFirst || card.id === range.pageIds.at(-1))
  return (
    <DragReorder.Grip lazyStart={HOLD_MS} className="size-full">
      {/* biome-ignore lint/a11y/useFocusableInteractive: the grid has the focus for all of them. */}
      <div
        role="option"
        id={props.id}
        data-active={props['data-active']}
        aria-selected={selection !== 'none'}
        aria-label={`${title}, ${isExpanded ? 'page' : 'pages'} ${numbers}`}
        className={cx(
          'relative flex size-full cursor-pointer select-none flex-col items-center rounded-lg in-data-dragging:cursor-grabbing',
          'group-focus-visible/walk:data-active:outline-2 outline-primary-500',
          selection === 'none' ? 'hover:bg-back-200 in-data-dragged:bg-back-200' : 'bg-ink-55',
        )}
        style={{ paddingTop: TOP }}
      >
        <div className="relative grid w-full place-items-center" style={{ height: 2 * (size.middle - TOP) }}>
          <div className="relative">
            <PagePicture page={page} documentId={documentId} side={size.side} stack={stack} />
            {onExpand && isEnd && (
              <CardButton
                label={isExpanded ? 'Fold the pages of this file' : 'Show all pages of this file'}
                size={control}
                className="!absolute top-1/2 left-full -translate-x-1/2 -translate-y-1/2"
                onClick={() => onExpand(card)}
              >
                <span className="flex items-center gap-px">
                  {(!isExpanded || !isFirst) && (
                    <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={control / 5} className="rotate-180" />
                  )}
                  {(!isExpanded || isFirst) && <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={control / 5} />}
                </span>
              </CardButton>
            )}
          </div>
        </div>
        {hasMark && <SelectIndicator state={selection} size={control} />}
        <div className="flex w-full min-w-0 flex-col items-center gap-0.5 px-2 pt-1.5">
          <LongName name={title} className="text-2xs text-fore-200" />
          <span
            className={cx(
              'rounded-full px-2 font-semibold text-2xs leading-4 tabular-nums',
              hasColor && range.color ? SOURCE_LOOKS[range.color].badge : 'bg-back-300 text-fore-200',
            )}
          >
            {numbers}
          </span>
        </div>
      </div>
    </DragReorder.Grip>
  )
})
