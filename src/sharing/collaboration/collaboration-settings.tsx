import type { ReactNode } from 'react'
import { trackEvent } from '@/account/usage-events'
import { useStoreSelector } from '@/core/store/access'
import { getUsersColor, setUsersColor } from '@/documents/store/viewer-state'
import { type PresenceSettings, setPresenceSettings, usePresenceSettings } from '@/sync/presence'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Popover } from '@/ui/kit/popover'
import { Select } from '@/ui/kit/select/select'
import { Tooltip } from '@/ui/kit/tooltip'
import { type MessageKey, translate } from '@/ui/messages/lookup'

type Choice = 'canvasCursorNameType' | 'canvasCursorFocusVisibility' | 'canvasPresenterAlertVisibility'

/** What each setting may be, and what that is called */
export const PRESENCE_CHOICES: {
  readonly [Name in Choice]: {
    readonly title: MessageKey
    readonly options: readonly (readonly [PresenceSettings[Name], MessageKey])[]
  }
} = {
  canvasCursorNameType: {
    title: 'collaboration.memberList.cursorLabel.title',
    options: [
      ['fullName', 'collaboration.memberList.cursorLabel.fullName'],
      ['initials', 'collaboration.memberList.cursorLabel.initials'],
      ['none', 'collaboration.memberList.cursorLabel.none'],
    ],
  },
  canvasCursorFocusVisibility: {
    title: 'collaboration.memberList.presentingCursorsVisibility.title',
    options: [
      ['hidden', 'collaboration.memberList.presentingCursorsVisibility.hidden'],
      ['fade', 'collaboration.memberList.presentingCursorsVisibility.fade'],
      ['show', 'collaboration.memberList.presentingCursorsVisibility.show'],
    ],
  },
  canvasPresenterAlertVisibility: {
    title: 'collaboration.memberList.presenterAlertVisibility.title',
    options: [
      ['everywhere', 'actions.show'],
      ['none', 'actions.hide'],
    ],
  },
}

interface RowProps {
  readonly label: string
  readonly isResting?: boolean
  readonly children: ReactNode
}

const Row = ({ label, isResting = false, children }: RowProps) => (
  <div className="flex min-h-8 items-center justify-between gap-4 text-sm">
    <span className={isResting ? 'text-fore-300' : undefined}>{label}</span>
    {children}
  </div>
)

/** How the others show on this screen */
export function CollaborationSettings() {
  const settings = usePresenceSettings()
  const { canvasCursorsVisible } = settings
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <IconButton label="Collaboration settings" icon={ICON_DEFINITIONS.settings} />
      </Popover.Trigger>
      <Popover.Content sideOffset={8} className="flex w-[26rem] flex-col gap-2 p-3">
        <Row label={translate('collaboration.memberList.showCursors')}>
          <Switch
            size="sm"
            aria-label={translate('collaboration.memberList.showCursors')}
            checked={canvasCursorsVisible}
            onCheckedChange={(isShown) => {
              setPresenceSettings({ canvasCursorsVisible: isShown })
              if (isShown) trackEvent('CursorsVisibleClicked')
            }}
          />
        </Row>
        {(Object.keys(PRESENCE_CHOICES) as Choice[]).map((name) => {
          const { title, options } = PRESENCE_CHOICES[name]
          const label = translate(title)
          return (
            <Row
              key={name}
              label={label}
              isResting={!canvasCursorsVisible && name !== 'canvasPresenterAlertVisibility'}
            >
              <Select.Root
                value={settings[name]}
                disabled={!canvasCursorsVisible}
                onValueChange={(value) => setPresenceSettings({ [name]: value })}
              >
                <Select.TriggerButton outline ghost size="sm" aria-label={label} className="w-44 shrink-0" />
                <Select.Content>
                  {options.map(([value, text]) => (
                    <Select.Item key={value} value={value}>
                      {translate(text)}
                    </Select.Item>
                  ))}
                </Select.Content>
              </Select.Root>
            </Row>
          )
        })}
      </Popover.Content>
    </Popover.Root>
  )
}

const RAINBOW = 'conic-gradient(from 180deg, #2d46ff, #06b95f 20%, #fff21c 40%, #ff9b24 60%, #fa3237 80%, #9045f1)'

/** Everybody's markups in their own colour */
export function UniqueColorsToggle() {
  const isOn = useStoreSelector(getUsersColor)
  const label = translate('collaboration.memberList.toggleUniqueColors')
  return (
    <Tooltip content={label} size="xs" side="bottom">
      {/* A switch has states of its own. */}
      <span className="flex items-center gap-1.5 text-xs text-fore-200">
        Unique colors
        <Switch
          size="sm"
          aria-label={label}
          checked={isOn}
          thumbStyle={{ background: RAINBOW }}
          onCheckedChange={(enabled) => {
            setUsersColor(enabled)
            trackEvent('Contributors.ToggleUniqueColors', { enabled })
          }}
        />
      </span>
    </Tooltip>
  )
}
