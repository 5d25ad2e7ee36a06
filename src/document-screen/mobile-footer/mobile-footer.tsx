import { useEffect, useState } from 'react'
import { pushLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LogoCanvas } from '@/ui/icons/logo'
import { FooterButton } from '@/ui/kit/footer-button'
import { cx } from '@/ui/style/class-names'
import { MOBILE_FOOTER_HEIGHT } from '../chrome-metrics'
import { closePanels } from '../panels/panel-toggles'
import { DocumentSheet } from './document-sheet'
import { PanelsButton } from './panels-button'
import { TabsButton } from './tabs-button'

interface MobileFooterProps {
  readonly document: DocumentHandle | null
  /** What it has opened stays. */
  readonly isHidden: boolean
}

/** Stands for the header and the sidebar where there is no room for them. */
export function MobileFooter({ document, isHidden }: MobileFooterProps) {
  const [isSheetOpen, setIsSheetOpen] = useState(false)
  const isSearching = useStoreSelector(selectUiValue('canvasSearching')) ?? false
  // What it has opened has no button on a wide screen, nor elsewhere.
  useEffect(
    () => () => {
      closePanels()
      uiSet('canvasSearching', false)
    },
    [],
  )
  const toggleSearch = () => {
    closePanels()
    uiSet('canvasSearching', !isSearching)
  }
  return (
    <nav
      data-footer
      aria-label="Document"
      className={cx(
        'pointer-events-auto absolute inset-x-0 bottom-0 z-30 bg-back-200 text-fore-100',
        isHidden ? 'hidden' : 'flex',
      )}
      style={{ height: MOBILE_FOOTER_HEIGHT }}
    >
      <FooterButton label="Home" onClick={() => pushLocation(rootRoute())}>
        <LogoCanvas width={24} />
      </FooterButton>
      <TabsButton />
      {document && (
        <>
          <FooterButton
            label="Search"
            icon={ICON_DEFINITIONS.search}
            aria-expanded={isSearching}
            onClick={toggleSearch}
          />
          <PanelsButton />
          <FooterButton label="More" icon={ICON_DEFINITIONS.moreHoriz} onClick={() => setIsSheetOpen(true)} />
          <DocumentSheet document={document} isOpen={isSheetOpen} onClose={() => setIsSheetOpen(false)} />
        </>
      )}
    </nav>
  )
}
