import { useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LOCKED_SELECTION_COLOR } from '../../graphics/colors'
import { LOCK } from '../context-menu/markup-commands'
import { runOnSelection } from '../context-menu/markup-keys'
import { hasText as isText, type PageInteraction } from '../gestures/page-interaction'
import { uprightRotation } from '../selection-geometry'
import { type FrameLayout, pointInRow, roomOf, satelliteOffsets } from './frame-layout'
import { useSelectionFurniture } from './furniture'
import { Gripper } from './gripper'
import { RotationInput } from './rotation-input'
import { GripperIcon, type SatelliteButton, Satellites } from './satellites'
import { ScaleGrippers } from './scale-grippers'
import { useTextButtons } from './text-buttons'

/** What a tool changes about the handles of its selection */
export interface GripperOptions {
  readonly withoutRotation?: boolean | undefined
  readonly withoutVertices?: boolean | undefined
}

interface GrippersProps extends GripperOptions {
  readonly interaction: PageInteraction
  readonly layout: FrameLayout
  readonly scale: number
  /** Nothing is done to the selection now. */
  readonly isIdle: boolean
  /** Its buttons are out of the way. */
  readonly isAside: boolean
  /** Its vertices can be dragged, and the button that switches to them makes sense. */
  readonly hasVertexButton: boolean
  readonly isVerticesOn: boolean
  readonly toggleVertices: () => void
}

const UNLOCK_SIZE = 26

export function Grippers(props: GrippersProps) {
  const { interaction, layout, scale, isIdle, isAside, isVerticesOn, ...options } = props
  const { markups, pageId, dimensions, editedTextId } = interaction.state
  const { selectedAnnotations, changedSelectedAnnotations, isLockedSelection, canEdit } = markups
  const [isTypingAngle, setIsTypingAngle] = useState(false)
  const [stored, ...others] = selectedAnnotations
  const only: AnnotationRecord | undefined = others.length === 0 ? stored : undefined
  const hasText = Boolean(canEdit && only && isText(only))
  const isWriting = selectedAnnotations.some(({ id }) => id === editedTextId)
  const isBusy = !isIdle || isTypingAngle
  const { isNarrowX, isNarrowY } = roomOf(layout)

  const textButtons = useTextButtons({
    shown: changedSelectedAnnotations[0],
    hasText,
    isWriting,
    isHidden: isBusy,
    onEdit: interaction.editText,
  })
  const canScale = interaction.canTransform('scale')
  const buttons: readonly SatelliteButton[] = [
    ...textButtons,
    {
      name: 'vertices',
      label: isVerticesOn ? 'Scale Gripper' : 'Vertices Gripper',
      icon: isVerticesOn ? ICON_DEFINITIONS.scaleGrippers : ICON_DEFINITIONS.verticesGrippers,
      iconScale: 0.9,
      isActive: !isBusy && options.hasVertexButton && !isWriting && canScale,
      onRelease: options.toggleVertices,
    },
    {
      name: 'rotate',
      label: 'Rotate Gripper',
      icon: ICON_DEFINITIONS.rotate,
      iconScale: 1.08,
      isActive: isIdle && interaction.canTransform('rotate') && !isWriting && !options.withoutRotation,
      isCovered: isTypingAngle,
      onPress: (event, center) => interaction.pressGripper('rotate', event, center),
      onRelease: () => {
        if (!interaction.surface.dragAndDropBeyondThreshold) setIsTypingAngle(true)
      },
    },
    {
      name: 'move',
      label: 'Move Gripper',
      icon: ICON_DEFINITIONS.move,
      isActive: !isBusy && interaction.canTransform('translate') && !isWriting && (isNarrowX || isNarrowY),
      onPress: (event, center) => interaction.pressGripper('translate', event, center),
    },
  ]
  const active = buttons.filter(({ isActive }) => isActive)
  useSelectionFurniture(pageId.pageId, layout, dimensions, active.length)

  const angleOffset = satelliteOffsets(active.length)[active.findIndex(({ name }) => name === 'rotate')] ?? 0
  return (
    <>
      <ScaleGrippers
        layout={layout}
        scale={scale}
        hasText={hasText}
        isInactive={!canScale || isVerticesOn || !isIdle || isWriting}
        onPress={interaction.pressGripper}
      />
      <Satellites buttons={buttons} layout={layout} scale={scale} isAside={isAside} />
      <Gripper
        label="Unlock Gripper"
        point={layout.upperLeft}
        scale={scale}
        offset={{ x: 11.5, y: -14 }}
        width={UNLOCK_SIZE}
        radius={3}
        fill={LOCKED_SELECTION_COLOR}
        isInactive={!isLockedSelection}
        onRelease={() => runOnSelection(interaction, LOCK)}
      >
        <title>Unlock</title>
        <GripperIcon icon={ICON_DEFINITIONS.unlock} size={13} className="text-white" />
      </Gripper>
      {isTypingAngle && (
        <RotationInput
          transform={interaction.transform}
          upright={uprightRotation(selectedAnnotations, dimensions)}
          dimensions={dimensions}
          point={pointInRow(layout, angleOffset, scale)}
          scale={scale}
          onClose={() => setIsTypingAngle(false)}
        />
      )}
    </>
  )
}
