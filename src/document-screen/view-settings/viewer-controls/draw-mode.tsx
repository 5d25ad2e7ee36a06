import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'

const DRAW_MODES = {
  touch: { caption: 'Annotate with Pencil or Touch', icon: ICON_DEFINITIONS.drawTouchMode },
  pen: { caption: 'Annotate with Pencil only', icon: ICON_DEFINITIONS.drawPenMode },
} as const

/** Whether fingers draw, too. Who never used a pen here has nothing to choose. */
export function TouchToAnnotate() {
  const usingPen = useStoreSelector(selectUserLocalSetting('usingPen'))
  const stored = useStoreSelector(selectUserLocalSetting('drawMode'))
  if (!usingPen) return null
  const current = stored === 'pen' ? 'pen' : 'touch'
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <IconButton label={DRAW_MODES[current].caption} icon={DRAW_MODES[current].icon} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup
          value={current}
          onValueChange={(mode) => void dispatch(setUserLocalSetting('drawMode', mode))}
        >
          {Object.entries(DRAW_MODES).map(([mode, { caption, icon }]) => (
            <DropdownMenu.MenuItem key={mode} type="radio" value={mode}>
              <span className="flex w-6 justify-center">
                {mode === current && <QlIcon icon={ICON_DEFINITIONS.check} width={12} />}
              </span>
              <span className="flex-1">{caption}</span>
              <QlIcon icon={icon} width={16} />
            </DropdownMenu.MenuItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
