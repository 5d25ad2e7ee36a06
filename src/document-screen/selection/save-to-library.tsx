import { kindOf } from '@/annotations/kinds'
import { TOOL_LIST } from '@/annotations/tool-catalogue'
import { loadPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import { Submenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { loadSaving, MarkupLibraryErrorState } from '../markup-library/library-parts'
import { BarWindow } from './bar-item'
import { useSelectionMenu } from './menu/menu-context'
import { useSelectionData } from './selection-data'

const LABEL = translate('contextMenu.annotations.save')
const ICON = ICON_DEFINITIONS.markupLibraryPlus

/** They belong to the words below them, or to their document. */
const UNSUPPORTED = TOOL_LIST.filter(({ name, type }) => name === type && kindOf(type)?.grouping === 'staysOut')

const UnsupportedTypes = () => (
  <div className="w-56 p-2 text-xs">
    <p className="font-semibold">{translate('contextMenu.annotations.save.unsupported')}</p>
    <ul className="mt-1 list-disc pl-4 text-fore-200">
      {UNSUPPORTED.map(({ name, visibleName }) => (
        <li key={name}>{visibleName}</li>
      ))}
    </ul>
  </div>
)

/** Keeps what is selected on the first of its pages; or what stands in the way of that */
function useSaving() {
  const { selectedByPage, page, canMarkupAll, documentKey } = useSelectionData().data
  const hasError = useStoreSelector(({ markups }) => markups?.fetch.status === 'error')
  const annotations = selectedByPage[page?.id ?? ''] ?? []
  async function save() {
    try {
      const { saveToMarkupLibrary } = await loadPart(loadSaving)
      saveToMarkupLibrary({ annotations, turns: page?.dimensions?.turns ?? 0 }, documentKey)
    } catch (failure) {
      messageCritical('opening the markup library', failure)
    }
  }
  const obstacle = hasError ? <MarkupLibraryErrorState /> : !canMarkupAll && <UnsupportedTypes />
  return { save: () => void save(), obstacle }
}

export function SaveToLibraryButton() {
  const { side } = useSelectionMenu()
  const { save, obstacle } = useSaving()
  if (!obstacle) return <IconButton label={LABEL} icon={ICON} side={side} onClick={save} />
  return (
    <BarWindow label={LABEL} icon={ICON}>
      {obstacle}
    </BarWindow>
  )
}

export function SaveToLibraryItem() {
  const { save, obstacle } = useSaving()
  if (obstacle)
    return (
      <Submenu label={LABEL} icon={ICON}>
        {obstacle}
      </Submenu>
    )
  return (
    <DropdownMenu.IconItem icon={ICON} onSelect={save}>
      {LABEL}
    </DropdownMenu.IconItem>
  )
}
