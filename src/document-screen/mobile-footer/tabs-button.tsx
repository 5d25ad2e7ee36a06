import { type PointerEvent, useRef } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { getNextTab, getPreviousTab } from '@/documents/store/tabs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { FooterButton } from '@/ui/kit/footer-button'

const TabsDialog = lazyPart(async () => (await import('@/sharing/tabs/tabs-dialog')).TabsDialog)

/** Pixels; a finger that taps moves less. */
const SWIPE = 16

function goToNeighbour(isNext: boolean): void {
  const tab = (isNext ? getNextTab : getPreviousTab)(getState())
  if (tab?.documentId) pushLocation(documentRoute({ documentId: tab.documentId }))
}

/** Shows the open documents; a swipe up or down leads to the one beside. */
export function TabsButton() {
  const start = useRef(0)
  const hasSwiped = useRef(false)
  const finish = ({ clientY }: PointerEvent) => {
    const way = clientY - start.current
    hasSwiped.current = Math.abs(way) >= SWIPE
    if (hasSwiped.current) goToNeighbour(way < 0)
  }
  return (
    <FooterButton
      label="Open documents"
      icon={ICON_DEFINITIONS.tabs}
      className="touch-none"
      onPointerDown={(event) => {
        start.current = event.clientY
        event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerUp={finish}
      onClick={() => {
        if (!hasSwiped.current) showDialog((props) => <TabsDialog {...props} />)
        hasSwiped.current = false
      }}
    />
  )
}
