import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { useBuilder } from '../builder-state'
import { askForNewPages } from '../insert-pages'
import { interpolateByGridSize } from '../modes'
import type { PageCard } from '../page-ranges'
import { CardButton, type CardSize } from './page-card'

interface SideControlProps {
  readonly card: PageCard
  readonly cardSize: CardSize
  /** Between two cards */
  readonly gap: number
  readonly hasAddControl: boolean
}

/** Between a card and the next one: cuts the document there, or puts files in between. */
export function SideControl({ card, cardSize: { width, middle }, gap, hasAddControl }: SideControlProps) {
  const builder = useBuilder()
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const { mode, pageIds, splits, setSplits, isBusy } = builder
  const size = interpolateByGridSize(width, 20, 24)
  const last = card.pageIds.at(-1) ?? ''
  const place = { right: -(size + gap) / 2, top: middle }
  const hidden = 'group-data-dragging-items/grid:hidden'
  if (mode === 'split') {
    if (last === pageIds.at(-1)) return null
    const isCut = splits.has(last)
    return (
      <span className={cx('absolute z-1 grid -translate-y-1/2 place-items-center', hidden)} style={place}>
        <span
          className={cx(
            'pointer-events-none absolute left-1/2 border-l-2 border-dashed transition-[height]',
            isCut ? 'border-primary-500' : 'border-fore-400/60',
          )}
          style={{ height: isCut ? width * 0.95 : width / 2 }}
        />
        <CardButton
          label={isCut ? 'Don’t split here' : 'Split here'}
          size={size}
          className={isCut ? 'border-transparent bg-ink-400 text-white hover:bg-ink-400' : undefined}
          onClick={() => setSplits.toggle(last)}
        >
          <QlIcon icon={ICON_DEFINITIONS.splitAlt} width={size / 2} />
        </CardButton>
      </span>
    )
  }
  if (!hasAddControl || isBusy) return null
  return (
    <span className={cx('absolute z-1 -translate-y-1/2', hidden)} style={place}>
      <DropdownMenu.Root open={isMenuOpen} onOpenChange={setIsMenuOpen}>
        {/* It opens on the click: a finger that begins here may scroll the pages. */}
        <DropdownMenu.Trigger
          asChild
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => setIsMenuOpen(true)}
        >
          <CardButton label="Insert here" size={size} className="data-[state=open]:bg-back-300">
            <QlIcon icon={ICON_DEFINITIONS.plus} width={size / 2} />
          </CardButton>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="center">
          <DropdownMenu.IconItem icon={ICON_DEFINITIONS.addPage} onSelect={() => askForNewPages(builder, last)}>
            Insert page
          </DropdownMenu.IconItem>
          <DropdownMenu.IconItem
            icon={ICON_DEFINITIONS.openFile}
            onSelect={() => builder.pickFiles({ placement: 'after', pageId: last })}
          >
            Insert file
          </DropdownMenu.IconItem>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </span>
  )
}
