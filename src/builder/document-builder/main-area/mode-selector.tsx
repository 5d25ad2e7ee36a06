import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { Tooltip } from '@/ui/kit/tooltip'
import type { QuickTool } from '../../quick-tools'
import { useBuilder } from '../builder-state'
import { BUILDER_ACTIONS } from '../modes'

const MODES = Object.keys(BUILDER_ACTIONS) as QuickTool[]

interface ModeSelectorProps {
  readonly onToolChange: (mode: QuickTool) => void
}

/** What the pages are put together for */
export function ModeSelector({ onToolChange }: ModeSelectorProps) {
  const { mode, setSplits } = useBuilder()
  const { icon, label } = BUILDER_ACTIONS[mode]
  function change(next: QuickTool) {
    if (mode === 'split' && next !== mode) setSplits.clear()
    onToolChange(next)
  }
  return (
    <DropdownMenu.Root>
      <Tooltip content="Tool selector" size="xs" side="bottom">
        <DropdownMenu.Trigger asChild>
          <Button
            outline
            size={null}
            aria-label={`Tool: ${label}`}
            className="h-control gap-1.5 rounded-md border-fore-400 px-2 text-xs font-medium"
          >
            <QlIcon icon={icon} width={14} />
            <span className="max-sm:hidden">{label}</span>
            <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} className="text-fore-200" />
          </Button>
        </DropdownMenu.Trigger>
      </Tooltip>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup value={mode} onValueChange={(next) => change(next as QuickTool)}>
          {MODES.map((name) => (
            <DropdownMenu.MenuItem key={name} type="radio" value={name} isActive={name === mode}>
              <QlIcon icon={BUILDER_ACTIONS[name].icon} width={14} className="text-fore-200" />
              {BUILDER_ACTIONS[name].label}
            </DropdownMenu.MenuItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
