import { useRef } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { uiSet } from '@/core/store/ui-state'
import type { PageKey } from '@/core/values/document-keys'
import { canvasAnnotationsEditionApply, canvasAnnotationsEditionCancel } from '@/sync/annotation-edition'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { SatelliteButton } from './satellites'

interface TextButtonsProps {
  readonly pageKey: PageKey
  /** The markup as it is stored */
  readonly stored: AnnotationRecord | undefined
  /** With what has been written so far */
  readonly shown: AnnotationRecord | undefined
  readonly hasText: boolean
  readonly isWriting: boolean
  readonly isHidden: boolean
  readonly onEdit: () => void
}

/** The text's editor hears of the same release first. */
const finish = (end: () => void) =>
  setTimeout(() => {
    uiSet('canvasEditTextAnnotation', null)
    end()
  })

/** Begins to write a text, keeps what was written, or forgets it */
export function useTextButtons(props: TextButtonsProps): readonly SatelliteButton[] {
  const { pageKey, stored, shown, hasText, isWriting, isHidden, onEdit } = props
  const before = useRef(shown?.content)
  if (!isWriting) before.current = shown?.content
  const isChanged = isWriting && shown?.content !== before.current && Boolean(shown?.content?.trim())
  const keep = () => {
    const annotations = { [pageKey.pageId]: stored ? [stored] : [] }
    canvasAnnotationsEditionApply(pageKey, annotations).catch(reportError)
  }
  return [
    {
      name: 'textConfirm',
      label: 'Text Confirm Gripper',
      icon: ICON_DEFINITIONS.check,
      isActive: isChanged && !isHidden,
      onRelease: () => finish(keep),
    },
    {
      name: 'text',
      label: isWriting ? 'Text Cancel Gripper' : 'Text Edit Gripper',
      icon: isWriting ? ICON_DEFINITIONS.cancel : ICON_DEFINITIONS.edit,
      iconScale: isWriting ? 1.2 : 0.88,
      isActive: (hasText || isWriting) && !isHidden,
      onRelease: isWriting ? () => finish(() => canvasAnnotationsEditionCancel(pageKey)) : () => onEdit(),
    },
  ]
}
