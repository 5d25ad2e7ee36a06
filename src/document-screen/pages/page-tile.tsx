import { memo } from 'react'
import { type DocumentKey, isMultiBookDocumentKey } from '@/core/values/document-keys'
import { PageThumbnail } from '@/document-actions/thumbnails/page-thumbnail'
import type { PageRecord } from '@/documents/store/page-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import type { WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { cx } from '@/ui/style/class-names'
import { PAGES_OVERVIEW_SIZES, thumbnailBox, thumbnailSizeIndex } from './grid-layout'

interface TileProps extends WalkedEntry {
  readonly documentKey: DocumentKey
  readonly page: PageRecord
  readonly index: number
  readonly columnWidth: number
  readonly isFocused: boolean
  readonly hasMenu: boolean
}

/** One page of the grid. Clicks are heard by the list. */
export const PageTile = memo(function PageTile(props: TileProps) {
  const { documentKey, page, index, columnWidth } = props
  if (!page.dimensions) return null
  const { width, height, scale } = thumbnailBox(page.dimensions, columnWidth)
  const size = thumbnailSizeIndex(columnWidth)
  const borderRadius = size + 2
  return (
    <div
      role="option"
      tabIndex={-1}
      id={props.id}
      aria-label={`Page ${index + 1} thumbnail`}
      aria-selected={props['data-active'] === true}
      data-active={props['data-active']}
      data-page-index={index}
      className="group/tile flex min-w-0 cursor-pointer in-data-dragging:cursor-grabbing flex-col items-center justify-center outline-none"
    >
      <div className="relative transition-transform group-hover/tile:scale-[1.025]" style={{ width, height }}>
        <span
          className="absolute top-1/2 -translate-y-1/2 rounded-full bg-primary-500 opacity-0 transition-opacity delay-160 duration-80 group-aria-[current=page]/tile:opacity-100"
          style={{ height: 14 + (4 * size + 1) * 5, width: 4 + size / 2, right: '100%', marginRight: (size + 2) / 2 }}
        />
        <div className="absolute inset-0 overflow-hidden bg-white" style={{ borderRadius }}>
          <PageThumbnail documentKey={documentKey} page={page} width={page.dimensions.width * scale} />
        </div>
        {!isMultiBookDocumentKey(documentKey) && (
          // It has the colour of the panel, and takes the whole corner of the page away, with a pixel for rounding: the page
          // grows under the pointer.
          <span
            className="absolute -top-px -right-px flex items-center justify-center rounded-bl-md bg-back-100 font-medium tabular-nums text-fore-100"
            style={{
              fontSize: size + 8,
              height: size + 16,
              paddingInline: size / 4 + 5,
              minWidth: 1.6 * size + 22,
            }}
          >
            {index + 1}
          </span>
        )}
        <div
          className={cx(
            'pointer-events-none absolute inset-0',
            props.isFocused && 'ring-primary-500 ring-2',
            'group-focus-visible/walk:group-data-active/tile:outline-2 outline-offset-1 outline-primary-500',
          )}
          style={{ borderRadius }}
        />
        {props.hasMenu && (
          <span
            data-page-menu
            className="absolute right-1 bottom-1 grid place-items-center rounded-md bg-back-100 text-fore-100 opacity-0 group-hover/tile:opacity-100 hover:bg-back-300 pointer-coarse:opacity-100"
            style={{ width: `${1 + size / 5}rem`, height: `${1 + size / 5}rem` }}
          >
            <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={size + 11} />
          </span>
        )}
      </div>
      {page.label && (
        <span
          className="w-full truncate text-center text-2xs text-fore-200"
          style={{ height: PAGES_OVERVIEW_SIZES.label }}
        >
          {page.label}
        </span>
      )}
    </div>
  )
})
