import { updateLayoutSizeAction } from '@/account/settings-changes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isGuestUserId } from '@/core/user/current-user'
import { getDocumentSort, isTrashView, setDocumentSortAction } from '@/documents/store/document-filters'
import {
  DOCUMENT_SORT_OPTIONS,
  type DocumentSortKey,
  getSortKeys,
  SORT_LABELS,
} from '@/documents/store/document-sorting'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { LAYOUTS, type LayoutValue, selectLayoutValue } from './layout-choice'
import { refreshDocumentListAction } from './list-model'

const PILL = 'h-5 min-w-0 shrink gap-1.5 rounded-full px-2 text-2xs font-semibold text-fore-200'

interface SortByProps {
  readonly isIconOnly?: boolean
  readonly className?: string
}

/** All orders, also those that no column has */
export function SortBy({ isIconOnly = false, className }: SortByProps) {
  const { value } = useStoreSelector(getDocumentSort)
  const keys = getSortKeys(useStoreSelector(isTrashView))
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button
          size={null}
          aria-label={`Sort by: ${SORT_LABELS[value].title}`}
          className={cx(isIconOnly ? 'size-control justify-center rounded-full' : [PILL, 'bg-back-300'], className)}
        >
          {isIconOnly ? (
            <QlIcon icon={ICON_DEFINITIONS.sort} width="50%" />
          ) : (
            <>
              <span className="truncate">{SORT_LABELS[value].title}</span>
              <QlIcon icon={ICON_DEFINITIONS.navDown} width={8} />
            </>
          )}
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        <DropdownMenu.RadioGroup
          value={value}
          onValueChange={(key) => setDocumentSortAction(DOCUMENT_SORT_OPTIONS[key as DocumentSortKey])}
        >
          {keys.map((key) => (
            <DropdownMenu.MenuItem key={key} type="radio" value={key} showIndicator>
              <span>
                <b className="font-semibold">{SORT_LABELS[key].title}</b>{' '}
                <span className="text-2xs text-fore-200">({SORT_LABELS[key].subtitle})</span>
              </span>
            </DropdownMenu.MenuItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

/** Asks the server again; guests have nothing there. */
export function Refresh() {
  if (isGuestUserId(useStoreSelector(getCurrentUserId))) return null
  return (
    <IconButton
      label="Refresh"
      icon={ICON_DEFINITIONS.refresh}
      className="size-6 rounded-full"
      onClick={refreshDocumentListAction}
    />
  )
}

export function LayoutPicker({ isLarge = false }: { readonly isLarge?: boolean }) {
  const value = useStoreSelector(selectLayoutValue)
  const current = LAYOUTS.find((layout) => layout.value === value) ?? LAYOUTS[0]
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button
          size={null}
          aria-label={`Layout: ${current.label}`}
          className={cx('gap-1', isLarge ? 'size-control justify-center rounded-full' : 'h-5 rounded-sm text-fore-300')}
        >
          <QlIcon icon={current.icon} width={isLarge ? 16 : 14} />
          {!isLarge && <QlIcon icon={ICON_DEFINITIONS.navDown} width={8} />}
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup
          value={value}
          onValueChange={(next) => void dispatch(updateLayoutSizeAction(next as LayoutValue))}
        >
          {LAYOUTS.map((layout) => (
            <DropdownMenu.MenuItem key={layout.value} type="radio" value={layout.value} showIndicator>
              <QlIcon icon={layout.icon} width={15} className="text-fore-200" />
              {layout.label}
            </DropdownMenu.MenuItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
