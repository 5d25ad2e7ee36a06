import { useRef } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { Listeners } from '@/core/messaging/listeners'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { SatelliteButton } from './satellites'

interface TextButtonsProps {
  /** With what has been written so far */
  readonly shown: AnnotationRecord | undefined
  readonly hasText: boolean
  readonly isWriting: boolean
  readonly isHidden: boolean
  readonly onEdit: () => void
}

/** Heard by the text's editor, which knows what is on the page already */
export const endings = new Listeners<[isKept: boolean]>()
/** The editor hears of the same release first. */
const end = (isKept: boolean) => () => void setTimeout(() => endings.trigger(isKept))

/** Begins to write a text, keeps what was written, or forgets it */
export function useTextButtons(props: TextButtonsProps): readonly SatelliteButton[] {
  const { shown, hasText, isWriting, isHidden, onEdit } = props
  const before = useRef(shown?.content)
  if (!isWriting) before.current = shown?.content
  const isChanged = isWriting && shown?.content !== before.current && Boolean(shown?.content?.trim())
  return [
    {
      name: 'textConfirm',
      label: 'Text Confirm Gripper',
      icon: ICON_DEFINITIONS.check,
      isActive: isChanged && !isHidden,
      onRelease: end(true),
    },
    {
      name: 'text',
      label: isWriting ? 'Text Cancel Gripper' : 'Text Edit Gripper',
      icon: isWriting ? ICON_DEFINITIONS.cancel : ICON_DEFINITIONS.edit,
      iconScale: isWriting ? 1.2 : 0.88,
      isActive: (hasText || isWriting) && !isHidden,
      onRelease: isWriting ? end(false) : () => onEdit(),
    },
  ]
}
