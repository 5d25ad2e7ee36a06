import { runCommand } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { removeOne } from '@/ui/kit/button/press'
import type { QuickTool } from '../../quick-tools'
import { BUILDER_COMMANDS, type ChosenPages } from '../builder-commands'
import { CardButton } from './page-card'

const ACTIONS = {
  rotate: { label: 'Rotate clockwise', icon: ICON_DEFINITIONS.rotate, command: BUILDER_COMMANDS.rotateClockwise },
  delete: { label: 'Delete', icon: ICON_DEFINITIONS.delete, command: BUILDER_COMMANDS.delete },
}

interface ModeActionProps {
  readonly mode: QuickTool
  /** The card's pages with those that are selected */
  readonly chosen: () => ChosenPages
  readonly middle: number
}

/** What the user came for, over the picture of each page */
export function ModeAction({ mode, chosen, middle }: ModeActionProps) {
  if (mode !== 'rotate' && mode !== 'delete') return null
  const { label, icon, command } = ACTIONS[mode]
  const run = () => void runCommand(command, chosen())
  return (
    <span
      className="absolute left-1/2 -translate-x-1/2 -translate-y-1/2 group-data-dragging-items/grid:hidden"
      style={{ top: middle }}
    >
      <CardButton label={label} size={28} className="shadow-md" onClick={mode === 'delete' ? removeOne(run) : run}>
        <QlIcon icon={icon} width={15} />
      </CardButton>
    </span>
  )
}
