import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { MultiKbd } from '@/ui/kit/kbd'
import { Loading } from '@/ui/kit/loading'
import { Tooltip } from '@/ui/kit/tooltip'
import { T, translate } from '@/ui/messages/lookup'
import { useBuilder } from '../builder-state'
import { BUILDER_ACTIONS, BUILDER_SHORTCUTS } from '../modes'
import { changePagesWithHistory } from '../page-history'

interface AddFilesButtonProps {
  /** There is no room for its name. */
  readonly isSmall?: boolean
}

export function AddFilesButton({ isSmall = false }: AddFilesButtonProps) {
  const { mode, pageIds, isBusy, pickFiles } = useBuilder()
  const key = pageIds.length > 0 ? 'builder.action.open.more' : 'builder.action.open'
  const label = <T t={key} mode={BUILDER_ACTIONS[mode].purpose} />
  const explanation = (
    <span className="flex items-center gap-2">
      {label}
      <MultiKbd keys={BUILDER_SHORTCUTS.add.getFormattedKeys()} className="pointer-coarse:hidden" />
    </span>
  )
  return (
    <Tooltip content={explanation} size="xs" side="bottom">
      <Button
        plain
        color="primary"
        size={null}
        disabled={isBusy}
        aria-label={isSmall ? translate(key).replace('{mode}', BUILDER_ACTIONS[mode].purpose) : undefined}
        className="h-control min-w-control justify-center gap-1.5 rounded-md px-2.5 font-semibold text-xs whitespace-nowrap"
        onClick={() => pickFiles()}
      >
        {isBusy ? <Loading width={12} /> : <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />}
        {!isSmall && label}
      </Button>
    </Tooltip>
  )
}

export interface ColorMarks {
  readonly hasColor: boolean
  readonly setHasColor: (isOn: boolean) => void
}

export function ColorAndClear({ hasColor, setHasColor }: ColorMarks) {
  const { documentId, pageIds, expanded, setSplits, selection } = useBuilder()
  const label = translate(hasColor ? 'builder.action.showColor.off' : 'builder.action.showColor.on')
  async function clear() {
    setSplits.clear()
    selection.setIds.clear()
    await changePagesWithHistory(documentId, { type: 'deletePages', ids: pageIds, expanded: [...expanded] })
  }
  return (
    <div className="flex shrink-0 items-center gap-1.5">
      <Tooltip content={label} size="xs" side="bottom">
        {/* The tooltip would write its own state over that of the switch. */}
        <span className="flex items-center gap-1.5 text-xs text-fore-200">
          File colors
          <Switch size="sm" aria-label={label} checked={hasColor} onValueChange={setHasColor} />
        </span>
      </Tooltip>
      <Button
        size={null}
        disabled={pageIds.length === 0}
        className="h-control rounded-md px-2 text-xs whitespace-nowrap text-fore-200"
        onClick={clear}
      >
        <T t="builder.action.clear" />
      </Button>
    </div>
  )
}
