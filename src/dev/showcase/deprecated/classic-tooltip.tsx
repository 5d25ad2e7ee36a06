/*
 * Shows a bubble beside an element while the pointer rests on it. Pointer events on the anchor ask
 * a small scheduler to open or close the dialog state, and the bubble is drawn from that same
 * state. The scheduler holds one timer, so entering cancels a pending close and leaving cancels a
 * pending opening. A click skips the waiting and closes at once.
 */
import {
  type ElementType,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useState,
  type WheelEvent,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import type { TransitionPresetName } from '@/ui/kit/transition/presets'
import { View } from '@/ui/kit/view'
import { ClassicDialog, type ClassicDialogProps } from '@/ui/older-kits/dialog/classic-dialog'
import { type DialogState, useDialogState } from '@/ui/older-kits/dialog/dialog-state'
import type { StyleValue } from '@/ui/style/style-values'

interface ClassicTooltipProps {
  content?: ReactNode
  placement?: string | undefined
  /** Milliseconds before it opens and closes */
  delay?: number | undefined
  leaveDelay?: number | undefined
  /** Closes it after that time, wherever the pointer is. */
  leavesAfter?: number | undefined
  noLeave?: boolean | undefined
  arrowSize?: number | undefined
  transition?: TransitionPresetName | undefined
  withBackdrop?: boolean | undefined
  /**
   * Unless this is set, the bubble's container gets 'events-none'.
   */
  withEvents?: boolean | undefined
  contentStyle?: StyleValue
  /**
   * Spread last onto the bubble, so these win over the style, placement and other settings made
   * here.
   */
  contentProps?: Partial<ClassicDialogProps> | undefined
  component?: ElementType | undefined
  dialogComponent?: ElementType | undefined
  children?: ReactNode
  ref?: Ref<HTMLElement>
  [prop: string]: unknown
}

type Timing = Pick<ClassicTooltipProps, 'delay' | 'leaveDelay' | 'leavesAfter' | 'noLeave'>

/** One timer at a time: whatever comes next takes the place of what was waiting. */
function useSchedule(dialog: DialogState, { delay = 300, leaveDelay = 300, leavesAfter, noLeave }: Timing) {
  // The object stays the same across renders and is changed in place, so each render's functions
  // see the same timer and setting it causes no new render.
  const [timer] = useState<{ id?: ReturnType<typeof setTimeout> }>({})
  const schedule = (action: () => void, wait: number) => {
    clearTimeout(timer.id)
    timer.id = setTimeout(action, wait)
  }
  const leave = useStableCallback(() => {
    // With noLeave set, neither the pointer, the wheel nor leavesAfter closes the bubble; only
    // close() does.
    if (!noLeave) schedule(() => dialog.close({ isClickOut: true }), leaveDelay)
  })
  const enter = () =>
    schedule(() => {
      dialog.open()
      // This waits and then goes through leave, so both delays add up: leavesAfter 2000 with the
      // default leaveDelay of 300 closes 2300 ms after opening. Zero counts as not set.
      if (leavesAfter) schedule(leave, leavesAfter)
    }, delay)
  const close = () => {
    // Drops an opening that still waits, which would otherwise show the bubble after the click.
    clearTimeout(timer.id)
    dialog.close({ isClickOut: true })
  }
  // Without this, a waiting timer would still act on the dialog after unmounting.
  useEffect(() => () => clearTimeout(timer.id), [timer])
  return { enter, leave, close }
}

const BUBBLE: StyleValue = [
  'bg-drop-2 border border-shade-1 text-wrap-none shadow-sm rounded-lg font-semibold text-sm text-shade-7',
  { padding: '6px 12px' },
]

/** Says more about what the pointer rests on. */
export function ClassicTooltip({
  content,
  placement = 'top',
  delay,
  leaveDelay,
  leavesAfter,
  noLeave,
  arrowSize = 11,
  transition = 'slideFadeBottom',
  withBackdrop = false,
  withEvents = false,
  contentStyle,
  contentProps,
  component = View as ElementType,
  dialogComponent: Bubble = ClassicDialog,
  children,
  ...rest
}: ClassicTooltipProps) {
  const dialog = useDialogState('tooltip')
  // Values left undefined take the scheduler's default of 300 ms; an explicit 0 is kept.
  const { enter, leave, close } = useSchedule(dialog, { delay, leaveDelay, leavesAfter, noLeave })
  const hasContent = Boolean(content)
  // The bubble leaves the tree as soon as the content is empty, but the dialog state has to be
  // closed separately.
  useEffect(() => {
    if (!hasContent) leave()
  }, [hasContent, leave])
  // React passes events up the component tree, so a wheel turn within the bubble reaches the
  // anchor too. The marker on the span tells them apart and lets long content scroll without
  // closing.
  const isInTip = ({ target }: WheelEvent) => (target as Element).closest('[data-tooltip-dialog]') !== null
  return (
    <ClassicDialog.Anchor
      {...rest}
      dialog={dialog}
      component={component}
      onMouseEnter={() => hasContent && enter()}
      onMouseLeave={() => hasContent && leave()}
      onWheel={(event: WheelEvent) => hasContent && !isInTip(event) && leave()}
      onClick={(_event: MouseEvent) => close()}
    >
      {children}
      {hasContent && (
        <Bubble
          withArrow
          withoutClickout
          noAutoFocus
          {...{ dialog, placement, transition, arrowSize, withBackdrop }}
          withoutBackdropMouseEvents={withBackdrop}
          containerStyle={!withEvents && 'events-none'}
          style={[BUBBLE, contentStyle]}
          {...contentProps}
        >
          <span data-tooltip-dialog="">{content}</span>
        </Bubble>
      )}
    </ClassicDialog.Anchor>
  )
}
