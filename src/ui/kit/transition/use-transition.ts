import { type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { cloneForLeaving, type Phase, type PhaseEvents, type PhaseLook, runPhase } from './runner'

type PhaseListener = PhaseEvents['onStart']

/** What both kinds of transition take. */
export interface TransitionProps {
  noEnter?: boolean | undefined
  noLeave?: boolean | undefined
  onEnter?: PhaseListener
  onEnterDone?: (() => void) | undefined
  onLeave?: PhaseListener
  onLeaveDone?: (() => void) | undefined
  changesLayout?: boolean | undefined
}

/** For owners that hide and show the element without unmounting it. */
export interface TransitionHandle {
  readonly node: HTMLElement | null
  enter: () => void
  leave: () => void
  /** Shows the element again and plays its enter. */
  runEnter: () => void
  /** Hides the element at once. */
  runLeave: () => void
}

export interface TransitionPlan extends TransitionProps {
  /** The look of a phase, or nothing when it is not to be played on this element */
  lookOf: (phase: Phase, element: HTMLElement) => PhaseLook | null
  delay?: number | undefined
  onEnterActive?: PhaseListener
  onLeaveActive?: PhaseListener
}

let isMotionReduced: boolean | undefined

/** Under automation, things stand where they belong at once. */
function isEnterWanted(): boolean {
  isMotionReduced ??= window.matchMedia('(prefers-reduced-motion: reduce)').matches
  return !isMotionReduced && !navigator.webdriver
}

function createTransition(plan: { current: TransitionPlan }) {
  let node: HTMLElement | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let endPhase: (() => void) | undefined

  function playEnter(element: HTMLElement, look: PhaseLook) {
    const { onEnter, onEnterActive, onEnterDone, changesLayout } = plan.current
    endPhase = runPhase(element, look, {
      onStart: onEnter,
      onActive: onEnterActive,
      onDone: onEnterDone,
      changesLayout,
    })
  }
  function enter() {
    const { noEnter, delay, lookOf } = plan.current
    const element = node
    if (noEnter || !element || !isEnterWanted()) return
    const look = lookOf('enter', element)
    if (!look) return
    if (!delay) return playEnter(element, look)
    const { opacity } = element.style
    element.style.opacity = '0'
    timer = setTimeout(() => {
      element.style.opacity = opacity
      playEnter(element, look)
    }, delay)
  }
  function leave() {
    clearTimeout(timer)
    const { noLeave, lookOf, onLeave, onLeaveActive, onLeaveDone, changesLayout } = plan.current
    const look = !noLeave && node && lookOf('leave', node)
    if (!node || !look) return
    endPhase?.()
    const copy = cloneForLeaving(node)
    if (!copy) return
    const onDone = () => {
      copy.remove()
      onLeaveDone?.()
    }
    runPhase(copy, look, { onStart: onLeave, onActive: onLeaveActive, onDone, changesLayout })
  }
  function runEnter() {
    clearTimeout(timer)
    if (node) node.style.display = ''
    enter()
  }
  function runLeave() {
    const { noLeave, lookOf, onLeaveDone } = plan.current
    const look = !noLeave && node && lookOf('leave', node)
    if (!node || !look) return
    endPhase?.()
    node.style.display = 'none'
    timer = setTimeout(() => onLeaveDone?.(), look.slackMs)
  }
  return {
    handle: {
      get node() {
        return node
      },
      enter,
      leave,
      runEnter,
      runLeave,
    } satisfies TransitionHandle,
    setNode(element: HTMLElement | null) {
      // When the element goes, its leave still needs it.
      if (element) node = element
    },
  }
}

/** Plays an element's enter when it mounts and its leave when it unmounts. Give the result to the element as its ref. */
export function useTransition(plan: TransitionPlan, handleRef?: Ref<TransitionHandle>) {
  const latest = useRef(plan)
  latest.current = plan
  const transition = useRef<ReturnType<typeof createTransition>>(null)
  transition.current ??= createTransition(latest)
  const { handle, setNode } = transition.current
  useImperativeHandle(handleRef, () => handle, [handle])
  useLayoutEffect(() => {
    handle.enter()
    return handle.leave
  }, [handle])
  return setNode
}
