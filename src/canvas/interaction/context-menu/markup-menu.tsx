import { useEffect, useMemo, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getAnnotationsClipboard, getPageAnnotationMap } from '@/documents/annotations/collection'
import { CommandItems, CommandRow } from '@/ui/commands/command-menu'
import { DropdownMenu } from '@/ui/kit/menu'
import { CLIPBOARD_COMMANDS, markupGroups } from './markup-commands'
import { describeMarkups, type MarkupTarget } from './markup-target'

/** Whether the browser lets us look, or would at least ask the user. Some can't tell. */
async function isClipboardReadable(): Promise<boolean> {
  try {
    const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
    return state !== 'denied'
  } catch {
    return true
  }
}

function useCanPaste(canMarkup: boolean): boolean {
  const hasOwn = useStoreSelector((state) => Boolean(getAnnotationsClipboard(state)))
  const [isReadable, setIsReadable] = useState(false)
  useEffect(() => {
    let isWanted = canMarkup
    if (canMarkup) void isClipboardReadable().then((answer) => isWanted && setIsReadable(answer))
    return () => {
      isWanted = false
    }
  }, [canMarkup])
  return canMarkup && (hasOwn || isReadable)
}

type TargetOptions = Omit<Parameters<typeof describeMarkups>[1], 'canPaste'>

export function useMarkupTarget(options: TargetOptions): MarkupTarget {
  const { pageKey, ids, editableIds, canMarkup, pastePoint } = options
  const annotations = useStoreSelector((state) => getPageAnnotationMap(state, pageKey))
  const canPaste = useCanPaste(canMarkup)
  return useMemo(
    () => describeMarkups(annotations ?? {}, { pageKey, ids, editableIds, canMarkup, pastePoint, canPaste }),
    [annotations, pageKey, ids, editableIds, canMarkup, pastePoint, canPaste],
  )
}

/** Duplicate, cut, copy, paste and delete */
export const PrimaryActions = ({ target }: { readonly target: MarkupTarget }) => (
  <CommandRow commands={Object.values(CLIPBOARD_COMMANDS)} context={target} />
)

interface MarkupMenuItemsProps {
  readonly target: MarkupTarget
  readonly isSelection?: boolean
}

/** All that a menu offers for markups of a page */
export function MarkupMenuItems({ target, isSelection = false }: MarkupMenuItemsProps) {
  return (
    <>
      <PrimaryActions target={target} />
      <DropdownMenu.Separator />
      <CommandItems groups={markupGroups(target, isSelection)} context={target} />
    </>
  )
}
