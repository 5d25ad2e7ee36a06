/*
 * Turns the chosen ids into something to act on: a panel at the side, or on mobile a bar whose
 * drawer holds the same document panel. Both views look the records up in the store through one
 * hook and clear the choice with the setter they were given. The choice itself stays with the
 * caller, so neither view has a copy that could fall behind.
 */
import { useMemo, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import { getAllTags } from '@/documents/store/document-filters'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { CommandButton } from '@/ui/commands/command-button'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Drawer } from '@/ui/kit/dialog/drawer'
import { FOOTER_BAR } from '@/ui/kit/footer-button'
import { LongName } from '@/ui/kit/long-name'
import { NO_SELECTION, type SelectionProps } from './document-list/selection'
import { DocumentPanel } from './document-panel/document-panel'

function usePanel({ selection, setSelection }: SelectionProps) {
  const entries = useStoreSelector(getDocumentEntries)
  const tags = useStoreSelector(getAllTags)
  // Ids without an entry in the store drop out: with a and b chosen and just a in the store, the
  // result is a alone. The array stays the same object until the selection or the entries change.
  const documents = useMemo(() => [...selection.ids].flatMap((id) => entries[id] ?? []), [selection, entries])
  return { documents, tags, onUnselect: () => setSelection(() => NO_SELECTION) }
}

/** What can be done with the chosen documents */
function Panel(props: SelectionProps) {
  const panel = usePanel(props)
  // Counts the records found, not the ids chosen, so a selection whose documents have all left the
  // store falls through to the hint.
  if (panel.documents.length > 0) return <DocumentPanel {...panel} />
  return (
    <p className="m-auto px-6 text-center text-xs text-fore-300">Choose a document to see what can be done with it</p>
  )
}

/** In place of the footer while documents are chosen, so that more can be added by a finger; the rest is in a sheet. */
function SelectionBar(props: SelectionProps) {
  const { documents, tags, onUnselect } = usePanel(props)
  const [isOpen, setIsOpen] = useState(false)
  // Taken from the found documents, so the delete command gets no id that has lost its record.
  const documentIds = documents.map(({ id }) => id)
  return (
    <div role="toolbar" aria-label="Selection" className={`${FOOTER_BAR} items-center gap-1 px-2`}>
      <IconButton label="Unselect" icon={ICON_DEFINITIONS.close} side="top" onClick={onUnselect} />
      {/* A search may hide what was chosen before it. */}
      {documents.length === 1 ? (
        <LongName name={documents[0]?.title ?? ''} className="mr-auto text-sm font-semibold" />
      ) : (
        <span className="mr-auto text-sm font-semibold">{documents.length} selected</span>
      )}
      <CommandButton command={DOCUMENT_COMMANDS.delete} context={{ documentIds }} side="top" />
      <IconButton label="More" icon={ICON_DEFINITIONS.moreHoriz} side="top" onClick={() => setIsOpen(true)} />
      <Drawer open={isOpen} onClose={() => setIsOpen(false)} label="Document Panel" className="p-0">
        <DocumentPanel documents={documents} tags={tags} onUnselect={onUnselect} />
      </Drawer>
    </div>
  )
}

/**
 * Crossing between mobile and desktop swaps one component for the other, which also forgets
 * whether the drawer was open.
 */
export const SelectionPanels = ({ isMobile, ...panel }: SelectionProps & { readonly isMobile: boolean }) =>
  isMobile ? <SelectionBar {...panel} /> : <Panel {...panel} />
