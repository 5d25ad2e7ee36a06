import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { type MessageKey, T } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { useBuilder } from '../builder-state'

const MOST_COUNTED = 99
export const counted = (count: number): string => (count >= MOST_COUNTED ? `${MOST_COUNTED}+` : `${count}`)

/** How many pages are selected, and which others could be */
export function SelectionMenu() {
  const { pageIds, selection } = useBuilder()
  const { ids, setIds, startRange } = selection
  const choices: readonly (readonly [MessageKey, () => void])[] = [
    ['builder.action.select.all', () => setIds.addAll(pageIds)],
    ['builder.action.select.none', setIds.clear],
    ['builder.action.select.invert', () => setIds.toggleAll(pageIds)],
    ['builder.action.select.range', startRange],
  ]
  const hasAny = ids.size > 0
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild disabled={pageIds.length === 0}>
        <Button
          size={null}
          disabled={pageIds.length === 0}
          className="h-control gap-1.5 rounded-md px-2 text-xs text-fore-100 tabular-nums"
        >
          <span
            className={cx(
              'grid size-4 place-items-center rounded-full border',
              hasAny ? 'border-ink-400 bg-ink-400 text-white' : 'border-fore-400',
            )}
          >
            {hasAny && <QlIcon icon={ICON_DEFINITIONS.check} width={8} />}
          </span>
          <T t="builder.action.select.count" count={counted(ids.size)} />
          <DropdownMenu.Icon />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="center">
        {choices.map(([label, run]) => (
          <DropdownMenu.Item key={label} onSelect={run}>
            <T t={label} />
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
