import { useEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { lazyPart } from '@/core/async/load-part'
import { matchesPath, signoutRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { DialogBoundary } from '@/ui/failures/error-boundary'
import { closeSettings, type SettingsTab, tabOfAddress } from './settings-tabs'

const SettingsDialog = lazyPart(async () => (await import('./settings-dialog')).SettingsDialog)

/** The settings, over whatever screen is shown. An address that names a tab opens them. */
export function SettingsRoot() {
  const isOpen = useStoreSelector(selectUiValue('settingsModalOpen'))
  const location = useLocation()
  const named = tabOfAddress(location)
  const last = useRef<SettingsTab>('personal')
  if (named) last.current = named
  // From then on it stays, to fade away.
  const wasOpen = useRef(false)
  wasOpen.current ||= isOpen
  useEffect(() => {
    if (named) uiSet('settingsModalOpen', true)
  }, [named])
  // Whatever is pressed there would ask for what belongs to an account that is being left.
  const isLeaving = matchesPath(location, signoutRoute.route())
  useEffect(() => {
    if (isLeaving) uiSet('settingsModalOpen', false)
  }, [isLeaving])
  const forget = () => {
    wasOpen.current = false
    closeSettings(location)
  }
  return (
    <DialogBoundary onFail={forget}>
      {wasOpen.current && !isLeaving && (
        <SettingsDialog open={isOpen} tab={last.current} onClose={() => closeSettings(location)} />
      )}
    </DialogBoundary>
  )
}
