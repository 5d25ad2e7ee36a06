import { useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser, isStaff, type UserRecord } from '@/core/user/current-user'
import { type FlagDefinition, type FlagKey, isFeatureFlagActive, toggleFeatureFlag } from '@/core/user/feature-flags'
import { IconTitleSubtitle } from '@/ui/kit/avatar'
import { Switch } from '@/ui/kit/checkbox-switch'

interface FlagRowProps extends FlagDefinition {
  currentUser: UserRecord
  flagKey: FlagKey
}

function FlagRow({ currentUser, flagKey, name, description }: FlagRowProps) {
  const [isOn, setIsOn] = useState(() => isFeatureFlagActive({ currentUser, flagKey }))
  function toggle() {
    toggleFeatureFlag({ currentUser, flagKey })
    setIsOn(!isOn)
  }
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label may hold.
    <label className="flex cursor-pointer flex-wrap items-center justify-center">
      <IconTitleSubtitle
        className="w-full max-w-md flex-row-reverse justify-between"
        title={name}
        subtitle={description}
        icon={<Switch checked={isOn} onValueChange={toggle} />}
      />
    </label>
  )
}

/** For staff: switches features that are on trial, in this browser. */
export function FeatureFlagControls({ flagsEnum }: { flagsEnum: Partial<Record<FlagKey, FlagDefinition>> }) {
  const currentUser = useStoreSelector(getCurrentUser)
  const flags = Object.entries(flagsEnum) as [FlagKey, FlagDefinition][]
  if (!isStaff(currentUser) || flags.length === 0) return null
  return (
    <section className="flex flex-col gap-3 text-sm">
      <h3 className="text-lg font-semibold">Feature Flag Controls</h3>
      <p>
        These flags are here to help devs incrementally add and test features on the <code>develop</code> branch without
        exposing incomplete features to external clients.
      </p>
      <p>They only have an effect for accounts with an email address of Quillory's staff.</p>
      <p>
        The flag state is saved in local storage on your browser, so you will need to turn flags on or off on each
        browser you are testing on. You may also need to refresh the page after settings the flags.
      </p>
      {flags.map(([flagKey, definition]) => (
        <FlagRow key={flagKey} currentUser={currentUser} flagKey={flagKey} {...definition} />
      ))}
    </section>
  )
}
