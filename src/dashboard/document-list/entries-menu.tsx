import { type MouseEvent, type ReactNode, Suspense, useState } from 'react'
import { isAskedByKey } from '@/canvas/interaction/gestures/context-menu'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { useMenuFocusReturn } from '@/ui/kit/dialog/focus-return'
import { DropdownMenu } from '@/ui/kit/menu'
import { ActionItems } from '../late-parts'
import { type SelectionProps, selectDocuments } from './selection'

/** A key asks for the entry that the arrows have reached. */
function entryOf(event: MouseEvent<HTMLElement>): HTMLElement | null {
  const { target, currentTarget } = event
  if (isAskedByKey(event.nativeEvent)) return currentTarget.querySelector('[data-active][data-document]')
  return target instanceof Element ? target.closest('[data-document]') : null
}

/** What can be done with the chosen documents, where the right button asks for it */
export function EntriesMenu({ selection, setSelection, children }: SelectionProps & { readonly children: ReactNode }) {
  const entries = useStoreSelector(getDocumentEntries)
  const [place, setPlace] = useState<{ readonly left: number; readonly top: number } | null>(null)
  const focus = useMenuFocusReturn(place !== null)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the list inside has the focus, and its keys
    <div
      className="contents"
      onContextMenu={(event) => {
        const entry = entryOf(event)
        const id = entry?.dataset.document
        if (!id) return
        event.preventDefault()
        if (!selection.ids.has(id)) setSelection(() => selectDocuments([id]))
        const { left, bottom } = entry.getBoundingClientRect()
        const isByKey = isAskedByKey(event.nativeEvent)
        setPlace(isByKey ? { left, top: bottom } : { left: event.clientX, top: event.clientY })
      }}
    >
      {children}
      <DropdownMenu.Root open={place !== null} onOpenChange={(isOpen) => isOpen || setPlace(null)}>
        <DropdownMenu.Trigger asChild>
          <span aria-hidden className="fixed size-0" style={place ?? undefined} />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="start" {...focus}>
          <Suspense>
            <ActionItems documents={[...selection.ids].flatMap((id) => entries[id] ?? [])} withOpening />
          </Suspense>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </div>
  )
}
