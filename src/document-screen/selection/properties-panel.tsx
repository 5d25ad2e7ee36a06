import { type ReactNode, useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getSelectionMenu, setSelectionMenuSectionOpen } from '@/documents/store/viewer-state'
import { PropertyPanelBase, PropertySection, SectionSettingsProvider } from '@/ui/kit/property-panel'
import { getFunctionMessage, translate } from '@/ui/messages/lookup'
import { PropertySourceProvider } from '../tool-properties/property-source'
import { SubjectField } from '../tool-properties/subject-editor'
import { ExpansionButton } from './expansion-button'
import { useHistoryKeys } from './history-keys'
import { pinSelectionPanel, useIsSelectionPanelPinned } from './menu-state'
import { PinButton } from './pin-button'
import { isSelectionMenuShown, useSelectionData } from './selection-data'
import { useSelectionFacts } from './selection-facts'
import { PANEL_SECTIONS } from './selection-sections'
import { selectionSubject } from './selection-subject'

function SelectionSummary() {
  const { data } = useSelectionData()
  const { authors, dates, layers } = useSelectionFacts()
  const { value, placeholder, onUpdate } = selectionSubject(data)
  return (
    <div className="min-w-0 flex-1 py-1">
      <h2 className="truncate text-sm font-semibold">
        {getFunctionMessage('selectionMenu.selectedCount')({ count: data.count })}
      </h2>
      {data.canEditSome ? (
        <SubjectField
          side="bottom"
          align="start"
          value={value}
          placeholder={placeholder}
          onUpdate={onUpdate}
          buttonClassName="-ml-1"
        />
      ) : (
        <p className="truncate text-xs">{value || placeholder}</p>
      )}
      <p className="truncate text-xs text-fore-200">{authors}</p>
      <p className="truncate text-xs text-fore-200">{[dates, layers].filter(Boolean).join(' · ')}</p>
    </div>
  )
}

function Header() {
  const isPinned = useIsSelectionPanelPinned()
  return (
    <header className="flex shrink-0 items-start gap-1 py-2 pr-2 pl-4">
      <SelectionSummary />
      {!isPinned && <ExpansionButton isExpanded />}
      <PinButton
        pinLabel={translate('selectionMenu.pinToPanel')}
        unpinLabel={translate('selectionMenu.unpinFromPanel')}
        onToggle={pinSelectionPanel}
      />
    </header>
  )
}

function Sections() {
  const { data, properties } = useSelectionData()
  const stored = useStoreSelector((state) => getSelectionMenu(state).sections)
  const settings = useMemo(() => ({ properties: stored }), [stored])
  return (
    <PropertySourceProvider value={properties}>
      <SectionSettingsProvider
        settings={settings}
        updateSettings={([, section = ''], isOpen) => void setSelectionMenuSectionOpen(section, isOpen)}
      >
        <PropertyPanelBase
          onKeyDown={useHistoryKeys()}
          className="-mt-1 overflow-x-hidden overflow-y-auto overscroll-contain px-4 pt-1 pb-4"
        >
          {PANEL_SECTIONS.filter(({ isShown }) => isShown(properties, data)).map(({ key, label, Content }) => (
            <PropertySection key={key} label={label} collapsible defaultOpen settingsKey={['properties', key]}>
              <Content />
            </PropertySection>
          ))}
        </PropertyPanelBase>
      </SectionSettingsProvider>
    </PropertySourceProvider>
  )
}

/** All that can be set of the selection; without one, what the owner gives: the properties of the tool in hand */
export function PropertiesPanel({ children }: { readonly children?: ReactNode }) {
  const { data } = useSelectionData()
  const hasSelection = isSelectionMenuShown(data) && data.canEditSome
  return (
    <div data-properties-panel={hasSelection ? 'selection' : 'tool'} className="flex min-h-0 flex-auto flex-col">
      {hasSelection ? (
        <>
          <Header />
          <Sections />
        </>
      ) : (
        (children ?? <p className="m-auto p-4 text-center text-sm text-fore-200">{translate('selectionMenu.empty')}</p>)
      )}
    </div>
  )
}
