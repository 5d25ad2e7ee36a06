import { Suspense, useEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { lazyPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { closeSettings, type SettingsTab, tabOfAddress } from './settings-tabs'

const SettingsContent = lazyPart(async () => (await import('./settings-content')).SettingsContent)

/** The settings, over whatever screen is shown. An address that names a tab opens them. */
export function SettingsRoot() {
  const isOpen = useStoreSelector(selectUiValue('settingsModalOpen'))
  const location = useLocation()
  const named = tabOfAddress(location)
  const last = useRef<SettingsTab>('personal')
  if (named) last.current = named
  useEffect(() => {
    if (named) uiSet('settingsModalOpen', true)
  }, [named])
  return (
    <Dialog.Root open={isOpen} onOpenChange={(open) => !open && closeSettings(location)}>
      <Suspense>{isOpen && <SettingsContent tab={last.current} />}</Suspense>
    </Dialog.Root>
  )
}
