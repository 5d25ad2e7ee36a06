import type { TransitionPreset, TransitionStyle } from './presets'

export type Phase = 'enter' | 'leave'

/** How a phase looks: as inline styles or as class names. */
export interface PhaseLook {
  start: (element: HTMLElement) => void
  activate: (element: HTMLElement) => void
  finish: (element: HTMLElement) => void
  /** Time that the end event may come late before the phase ends without it */
  slackMs: number
}

export interface PhaseEvents {
  onStart?: ((element: HTMLElement, phase: { cancel: () => void }) => void) | undefined
  onActive?: ((element: HTMLElement, phase: { cancel: () => void }) => void) | undefined
  onDone?: (() => void) | undefined
  /** The end of any property's transition ends the phase, not only that of opacity and transform. */
  changesLayout?: boolean | undefined
}

const restingRects = new WeakMap<Element, DOMRect>()

/** Where an element is, or, while it slides in, where it will rest: what is placed beside it must not follow the slide. */
export function restingRect(element: Pick<Element, 'getBoundingClientRect'>): DOMRect {
  return restingRects.get(element as Element) ?? element.getBoundingClientRect()
}

function milliseconds(time: string): number {
  const value = Number.parseFloat(time) || 0
  return time.includes('ms') ? value : value * 1000
}

function transitionTime(element: HTMLElement): number {
  const { transitionDuration, transitionDelay } = getComputedStyle(element)
  return milliseconds(transitionDuration) + milliseconds(transitionDelay)
}

/** Plays one phase and returns the function that ends it at once. */
export function runPhase(element: HTMLElement, look: PhaseLook, events: PhaseEvents = {}): () => void {
  restingRects.set(element, element.getBoundingClientRect())
  let timer: ReturnType<typeof setTimeout>
  let isDone = false

  function finish() {
    if (isDone) return
    isDone = true
    clearTimeout(timer)
    element.removeEventListener('transitionend', handleEnd)
    look.finish(element)
    restingRects.delete(element)
    events.onDone?.()
  }
  function handleEnd({ target, propertyName }: TransitionEvent) {
    if (target !== element) return
    if (events.changesLayout || propertyName === 'opacity' || propertyName === 'transform') finish()
  }

  look.start(element)
  events.onStart?.(element, { cancel: finish })
  if (isDone) return finish
  // Without a layout in between, the browser would see only the last style and animate nothing.
  element.getBoundingClientRect()
  timer = setTimeout(() => {
    look.activate(element)
    events.onActive?.(element, { cancel: finish })
    if (isDone) return
    element.addEventListener('transitionend', handleEnd)
    timer = setTimeout(finish, transitionTime(element) + look.slackMs)
  })
  return finish
}

type StyleKey = keyof TransitionStyle

/** Styles that are put back when the phase ends; `nodeStyle` tells what to put back where it is known better. */
export function inlineLook(preset: TransitionPreset, phase: Phase, nodeStyle?: TransitionStyle): PhaseLook {
  const [first, active] = phase === 'enter' ? [preset.enter, preset.enterActive] : [preset.leave, preset.leaveActive]
  let saved: Partial<Record<StyleKey, string>> = {}

  function apply(element: HTMLElement, styles: TransitionStyle) {
    for (const key of Object.keys(styles) as StyleKey[]) {
      const value = String(styles[key])
      // The element's own transform stays in force, or a centred dialog would jump aside.
      element.style[key] = key === 'transform' ? `${saved.transform ?? ''} ${value}`.trim() : value
    }
  }
  return {
    slackMs: 100,
    start(element) {
      saved = Object.fromEntries((Object.keys(first) as StyleKey[]).map((key) => [key, element.style[key]]))
      apply(element, first)
    },
    activate: (element) => apply(element, active),
    finish(element) {
      for (const key of Object.keys(saved) as StyleKey[]) {
        element.style[key] = nodeStyle ? String(nodeStyle[key] ?? '') : (saved[key] ?? '')
      }
    },
  }
}

export function classLook(classSet: string, phase: Phase): PhaseLook {
  const name = `${classSet}-${phase}`
  return {
    slackMs: 50,
    start: (element) => element.classList.add(name),
    activate: (element) => element.classList.add(`${name}-active`),
    finish: (element) => element.classList.remove(name, `${name}-active`),
  }
}

function copyScrollPositions(from: HTMLElement, to: HTMLElement): void {
  const copies = to.querySelectorAll('div')
  from.querySelectorAll('div').forEach((original, index) => {
    const { scrollTop, scrollLeft } = original
    if (scrollTop || scrollLeft) copies[index]?.scrollTo(scrollLeft, scrollTop)
  })
}

const SWALLOWED_EVENTS = ['mousedown', 'touchstart', 'keydown', 'wheel'] as const

/**
 * Leaves a copy of a vanishing element on the page, so that it can be seen to go after the screen has removed it. Other
 * code tells it from a live element by its attribute `data-transition-clone`.
 */
export function cloneForLeaving(element: HTMLElement): HTMLElement | null {
  if (!element.parentNode) return null
  const copy = element.cloneNode(true) as HTMLElement
  copy.setAttribute('aria-hidden', 'true')
  copy.setAttribute('data-transition-clone', '')
  copy.inert = true
  element.parentNode.insertBefore(copy, element)
  copyScrollPositions(element, copy)
  for (const type of SWALLOWED_EVENTS) {
    copy.addEventListener(
      type,
      (event) => {
        event.preventDefault()
        event.stopPropagation()
      },
      { capture: true, passive: false },
    )
  }
  element.style.display = 'none'
  return copy
}
