import { cdp } from 'vitest/browser'

type Point = readonly [x: number, y: number]

/** What a key event of the browser calls modifiers */
const MODIFIERS = { alt: 1, ctrl: 2, meta: 4, shift: 8 } as const
type Modifier = keyof typeof MODIFIERS

interface Session {
  send(method: string, params: object): Promise<unknown>
}

let isOpen: Promise<unknown> | undefined

/** In the order of the calls: without a session, each of the first ones would open its own, and the last could be quicker. */
async function send(method: string, params: object): Promise<unknown> {
  const session = cdp() as unknown as Session
  isOpen ??= session.send('Input.setIgnoreInputEvents', { ignore: false })
  await isOpen
  return session.send(method, params)
}

const MOUSE_EVENTS = { down: 'mousePressed', move: 'mouseMoved', up: 'mouseReleased' } as const
type Press = keyof typeof MOUSE_EVENTS

interface MouseOptions {
  readonly button?: 'left' | 'right' | 'middle'
  readonly modifiers?: readonly Modifier[]
  /** That of the event, as `performance.now` counts it, however long the event takes on its way */
  readonly time?: number
}

const timestamp = (time: number) => (performance.timeOrigin + time) / 1000

const flags = (modifiers: readonly Modifier[]) => modifiers.reduce((sum, name) => sum + MODIFIERS[name], 0)

/** Tests run in a frame of the page to which the browser delivers input. */
function onPage([x, y]: Point) {
  const frame = window.frameElement
  if (!frame) return { x, y }
  const box = frame.getBoundingClientRect()
  const scale = box.width / window.innerWidth
  return { x: box.x + x * scale, y: box.y + y * scale }
}

function mouse(
  type: Press,
  at: Point,
  { button = 'left', modifiers = [], time = performance.now() }: MouseOptions = {},
) {
  const buttons = type === 'up' ? 0 : { left: 1, right: 2, middle: 4 }[button]
  return send('Input.dispatchMouseEvent', {
    type: MOUSE_EVENTS[type],
    ...onPage(at),
    button,
    buttons,
    clickCount: 1,
    modifiers: flags(modifiers),
    timestamp: timestamp(time),
  })
}

const TOUCH_EVENTS = { start: 'touchStart', move: 'touchMove', end: 'touchEnd' } as const

const touch = (type: keyof typeof TOUCH_EVENTS, ...fingers: Point[]) =>
  send('Input.dispatchTouchEvent', {
    type: TOUCH_EVENTS[type],
    touchPoints: fingers.map((at, id) => ({ ...onPage(at), id })),
  })

/** For tests: input that takes the way of a real hand, through hit testing, pointer capture and native defaults. */
export const realInput = {
  wheel: (at: Point, [deltaX, deltaY]: Point, ...modifiers: Modifier[]) =>
    send('Input.dispatchMouseEvent', {
      type: 'mouseWheel',
      ...onPage(at),
      deltaX,
      deltaY,
      modifiers: flags(modifiers),
    }),

  mouse,

  /** Pressed and let go at one place, or a little beside it. */
  click(at: Point, { to = at, time = performance.now(), ...options }: MouseOptions & { readonly to?: Point } = {}) {
    // Sent together: on a busy machine, waiting for the answer to the first would make it a long press.
    return Promise.all([mouse('down', at, { time, ...options }), mouse('up', to, { time, ...options })])
  },

  /** Pressure goes from 0 to 1. */
  pen: (type: Press, at: Point, { pressure = 0.5, time = performance.now() } = {}) =>
    send('Input.dispatchMouseEvent', {
      type: MOUSE_EVENTS[type],
      ...onPage(at),
      button: 'left',
      buttons: type === 'up' ? 0 : 1,
      clickCount: 1,
      pointerType: 'pen',
      force: type === 'up' ? 0 : pressure,
      timestamp: timestamp(time),
    }),

  /** All fingers that are on the screen now */
  touch,

  /** A finger at one place. Sent together, like a click */
  tap: (at: Point) => Promise.all([touch('start', at), touch('end')]),
}
