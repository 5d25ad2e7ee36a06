import type { ReactNode } from 'react'
import { isAnonymousUser } from '@/account/profile'
import { getMeasurementUnit, getUserSetting } from '@/account/settings'
import { setUserSettingAction, useUserSettingsState } from '@/account/settings-changes'
import { useThemeMode } from '@/account/theme-mode'
import {
  selectShowFavoriteToolbar,
  selectShowStandardToolbar,
  setFavoriteToolbarVisible,
  setShowStandardToolbar,
} from '@/canvas/toolbox/toolbar-visibility'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import { DashboardModeSwitch } from '@/dashboard/tag-folders/tag-folders-section'
import { dockUtilityBar } from '@/document-screen/view-settings/utility-bar/dock-utility-bar'
import { isTagFoldersFlagOn } from '@/documents/store/tag-folders'
import { PRESENCE_CHOICES } from '@/sharing/collaboration/collaboration-settings'
import { setPresenceSettings, usePresenceSettings } from '@/sync/presence'
import { AppSettingsLabel, CheckboxItem, SectionHeader, SelectTrigger } from '@/ui/kit/form-blocks'
import { Select } from '@/ui/kit/select/select'
import { translate } from '@/ui/messages/lookup'
import { SyncSettings } from './sync-settings'

interface ChoiceProps<Value extends string> {
  readonly label: ReactNode
  readonly description?: ReactNode
  readonly value: Value
  readonly options: readonly (readonly [value: Value, name: string])[]
  readonly disabled?: boolean
  readonly onChange: (value: Value) => void
}

function Choice<Value extends string>({ label, description, value, options, disabled, onChange }: ChoiceProps<Value>) {
  return (
    <Select.Root value={value} disabled={disabled ?? false} onValueChange={(next) => onChange(next as Value)}>
      <SelectTrigger label={label} description={description} />
      <Select.Content popper={false}>
        {options.map(([option, name]) => (
          <Select.Item key={option} value={option}>
            {name}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

const Section = ({ title, subtitle, children }: Record<'title' | 'subtitle' | 'children', ReactNode>) => (
  <section className="flex flex-col gap-3 [&>:first-child]:mb-1">
    <SectionHeader title={title} subtitle={subtitle} />
    {children}
  </section>
)

const FLOATING_CONTROLS = [
  ['showPageIndicator', 'Show page indicator'],
  ['showZoomControls', 'Show zoom controls'],
  ['showUndoRedo', 'Show undo/redo buttons'],
] as const

function FloatingControl({ name, label }: Record<'name', (typeof FLOATING_CONTROLS)[number][0]> & { label: string }) {
  const [isShown, setIsShown] = useUserSettingsState(name)
  return <CheckboxItem label={label} value={isShown} onValueChange={setIsShown} />
}

function NavigationSettings() {
  const hasToolbar = useStoreSelector(selectShowStandardToolbar)
  const hasFavorites = useStoreSelector(selectShowFavoriteToolbar)
  const isDocked = useStoreSelector(getUserSetting('showUtilityBar'))
  return (
    <Section title="Canvas Navigation" subtitle="Settings for the toolbars and utility bar">
      <CheckboxItem
        label="Markup toolbar"
        value={hasToolbar}
        onValueChange={(isOn) => dispatch(setShowStandardToolbar(isOn))}
      />
      <CheckboxItem
        label="Favorites toolbar"
        value={hasFavorites}
        onValueChange={(isOn) => dispatch(setFavoriteToolbarVisible(isOn))}
      />
      <Choice
        label="Utility display location"
        description="Determine if utilities (such as undo/redo and page settings) float over the document or move to a collapsable utility bar"
        value={isDocked ? 'docked' : 'floating'}
        options={[
          ['floating', 'Floating overlays'],
          ['docked', 'Utility bar'],
        ]}
        onChange={(place) => dockUtilityBar(place === 'docked')}
      />
      {!isDocked && FLOATING_CONTROLS.map(([name, label]) => <FloatingControl key={name} name={name} label={label} />)}
    </Section>
  )
}

function CursorSettings() {
  const settings = usePresenceSettings()
  const choice = <Name extends 'canvasCursorNameType' | 'canvasCursorFocusVisibility'>(name: Name) => {
    const { title, options } = PRESENCE_CHOICES[name]
    return (
      <Choice<string>
        label={translate(title)}
        value={settings[name]}
        options={options.map(([value, text]) => [value, translate(text)])}
        disabled={!settings.canvasCursorsVisible}
        onChange={(value) => setPresenceSettings({ [name]: value })}
      />
    )
  }
  return (
    <Section title="Live cursor settings" subtitle="Settings for live collaboration">
      <CheckboxItem
        label="Live cursors"
        value={settings.canvasCursorsVisible}
        onValueChange={(isShown) => setPresenceSettings({ canvasCursorsVisible: isShown })}
      />
      {choice('canvasCursorNameType')}
      {choice('canvasCursorFocusVisibility')}
    </Section>
  )
}

/** What holds for all documents. Each change holds at once. */
export function AppSettings() {
  const user = useStoreSelector(getCurrentUser)
  const isDark = useThemeMode() === 'dark'
  const unit = useStoreSelector(getMeasurementUnit)
  return (
    <div className="flex flex-col gap-7">
      <CheckboxItem
        label={
          <>
            Dark mode
            <span className="block font-normal text-fore-200 text-xs">
              Open documents have a dark frame in any case
            </span>
          </>
        }
        value={isDark}
        onValueChange={(isOn) => dispatch(setUserSettingAction('themeMode', isOn ? 'dark' : 'light'))}
      />
      <NavigationSettings />
      {!isGuestUserId(user.id) && <CursorSettings />}
      <Section title="Layout settings" subtitle="Settings for document layout">
        <Choice<string>
          label="Units of measurement"
          value={unit}
          options={[
            ['mm', 'Metric'],
            ['in', 'Imperial'],
          ]}
          onChange={(next) => dispatch(setUserSettingAction('measurementUnit', next))}
        />
      </Section>
      {isTagFoldersFlagOn() && (
        <Section title="Document list settings" subtitle="Settings for your document list">
          <AppSettingsLabel
            label={translate('setting.dashboard.dashboardMode.label')}
            description={translate('setting.dashboard.dashboardMode.description')}
          >
            <DashboardModeSwitch isNamed />
          </AppSettingsLabel>
        </Section>
      )}
      {!isAnonymousUser(user) && <SyncSettings />}
    </div>
  )
}
