import { createContext, type ReactNode, useContext, useState } from 'react'
import type { MenuPlace } from '@/canvas/interaction/context-menu/point-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { SubjectPopover } from '../tool-properties/subject-editor'
import { useSelectionMenu } from './menu/menu-context'
import { useSelectionData } from './selection-data'
import { selectionSubject } from './selection-subject'

const OpenSubject = createContext<(() => void) | undefined>(undefined)

interface SubjectOfSelectionProps {
  /** In the window; by default at the end of the bar */
  readonly at?: MenuPlace | undefined
  readonly onClose: () => void
}

function SubjectOfSelection({ at, onClose }: SubjectOfSelectionProps) {
  const { side } = useSelectionMenu()
  return (
    <SubjectPopover
      {...selectionSubject(useSelectionData().data)}
      side={at ? 'top' : side}
      open
      onOpenChange={(isOpen) => isOpen || onClose()}
      align={at ? 'start' : 'end'}
      anchorClassName={at ? 'size-0' : 'inset-y-0 right-0 w-0'}
      {...(at && { anchorStyle: { position: 'fixed', ...at } })}
    />
  )
}

/** Stands around a menu, for the editor outlives it. */
export function SubjectEditor({ at, children }: { readonly at?: MenuPlace; readonly children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <OpenSubject value={() => setIsOpen(true)}>
      {children}
      {isOpen && <SubjectOfSelection at={at} onClose={() => setIsOpen(false)} />}
    </OpenSubject>
  )
}

export function EditSubjectItem() {
  return (
    <DropdownMenu.IconItem icon={ICON_DEFINITIONS.edit} onSelect={useContext(OpenSubject)}>
      {translate('contextMenu.annotations.editSubject')}
    </DropdownMenu.IconItem>
  )
}
