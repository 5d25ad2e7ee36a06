import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { dragCaptionAngle, dragCaptionOffset, dragLeaderLength, dragSegmentOffset } from './caption-drags'
import type { PageInteraction } from './gestures/page-interaction'

/** How the captions of measurements, which are drawn far away from any tool, are dragged with the tool that is in use */
export interface CaptionInteractionValue {
  readonly dragCaptionOffset: (event: PointerEvent, annotation: AnnotationRecord) => void
  readonly dragCaptionAngle: (event: PointerEvent, annotation: AnnotationRecord) => void
  readonly dragLeaderLength: (event: PointerEvent, annotation: AnnotationRecord) => void
  readonly dragSegmentOffset: (event: PointerEvent, segmentIndex: number, annotation: AnnotationRecord) => void
  /** An angle is being typed: no caption can be dragged meanwhile. */
  readonly isRotationExtended: boolean
  readonly setIsRotationExtended: (isExtended: boolean) => void
}

const CaptionInteractionContext = createContext<CaptionInteractionValue | null>(null)

/** Null where no tool is in use, such as in previews: captions stay where they are. */
export const useCaptionInteraction = () => useContext(CaptionInteractionContext)

interface ProviderProps {
  readonly interaction: PageInteraction
  readonly children?: ReactNode
}

export function CaptionInteractionProvider({ interaction, children }: ProviderProps) {
  const [isRotationExtended, setIsRotationExtended] = useState(false)
  const value = useMemo(
    (): CaptionInteractionValue => ({
      dragCaptionOffset: (event, annotation) => interaction.pressCaption(dragCaptionOffset, annotation, event),
      dragCaptionAngle: (event, annotation) => interaction.pressCaption(dragCaptionAngle, annotation, event),
      dragLeaderLength: (event, annotation) => interaction.pressCaption(dragLeaderLength, annotation, event),
      dragSegmentOffset: (event, segmentIndex, annotation) =>
        interaction.pressCaption(dragSegmentOffset, annotation, event, segmentIndex),
      isRotationExtended,
      setIsRotationExtended,
    }),
    [interaction, isRotationExtended],
  )
  return <CaptionInteractionContext value={value}>{children}</CaptionInteractionContext>
}
