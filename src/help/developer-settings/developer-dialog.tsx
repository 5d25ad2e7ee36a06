import type { ReactNode } from 'react'
import { appConfig } from '@/core/platform/environment'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { FEATURE_FLAG_DEFINITIONS, type FlagKey, isFeatureFlagActive } from '@/core/user/feature-flags'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Collapsible } from '@/ui/kit/collapsible'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { EngineControls, useEngineVersions } from './engine-controls'
import { EnvironmentSwitch } from './environment-switch'
import { ErrorTriggers } from './error-triggers'
import { FeatureFlagControls } from './feature-flag-controls'
import { StoreExplorer } from './store-explorer'

function Versions() {
  const versions = useEngineVersions()
  return (
    <p className="text-fore-200 text-xs">
      [{appConfig.env} · Objects {versions?.objects ?? '…'} · SDK {versions?.sdk ?? '…'}]
    </p>
  )
}

const Section = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <Collapsible.Root>
    <Collapsible.Trigger asChild>
      <Button plain color="primary" size="sm" className="group text-sm">
        {title}
        <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={10} className="group-data-[state=open]:rotate-180" />
      </Button>
    </Collapsible.Trigger>
    <Collapsible.Content className="mt-2">{children}</Collapsible.Content>
  </Collapsible.Root>
)

/** For staff: what runs, what is stored, and what is on trial */
export function DeveloperDialog() {
  const currentUser = useStoreSelector(getCurrentUser)
  const isActive = (flagKey: FlagKey) => isFeatureFlagActive({ currentUser, flagKey })
  return (
    <Dialog.Content size="md" aria-describedby={undefined}>
      {isActive('topMessage') && <p className="p-2 text-center font-semibold">Top message</p>}
      <Dialog.Header title={<Dialog.Title className="font-semibold text-base">Developer</Dialog.Title>} />
      <div className="flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto p-5">
        <Versions />
        <EnvironmentSwitch />
        <ErrorTriggers />
        <Section title="Stored state">
          <StoreExplorer />
        </Section>
        <Section title="Sdk">
          <EngineControls />
        </Section>
        <FeatureFlagControls flagsEnum={FEATURE_FLAG_DEFINITIONS} />
        {isActive('bottomMessage') && <p>Woah, this is a message behind a feature flag.</p>}
      </div>
    </Dialog.Content>
  )
}
