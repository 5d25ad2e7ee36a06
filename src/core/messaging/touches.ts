/** Without a touch for so long, nobody is at work, and all is saved. */
export const REST_MS = 30_000
/** The second press of a double click belongs to the screen on which the first one was. */
const DOUBLE_CLICK_MS = 500

const page = globalThis.window as Partial<Window> | undefined

let touchedAt = Date.now()
let touchedScreen: string | undefined
let form: Element | null | undefined

function note({ type, target }: Event): void {
  const screen = page?.location?.pathname
  if (screen !== touchedScreen && Date.now() - touchedAt < DOUBLE_CLICK_MS) return
  touchedAt = Date.now()
  touchedScreen = screen
  // What is written elsewhere is kept.
  if (type === 'input') form = (target as Element).closest('[role=dialog]')
}
for (const name of ['pointerdown', 'wheel', 'keydown', 'input', 'drop'])
  page?.addEventListener?.(name, note, { capture: true, passive: true })

/** A stroke that is being drawn stands nowhere else yet. */
let isHeld = false
for (const name of ['pointerdown', 'pointerup', 'pointercancel'])
  page?.addEventListener?.(name, () => (isHeld = name === 'pointerdown'), { capture: true, passive: true })

/** When somebody last did anything in this window */
export const lastTouch = (): number => touchedAt

/** Whether a form is open that somebody has begun to fill in */
export const isFormBegun = (): boolean => form?.isConnected === true

const isInField = () => {
  const field = page?.document?.activeElement
  return field?.matches('input, textarea') || (field as HTMLElement | null)?.isContentEditable === true
}

/** Whether a new page would throw somebody out of what they write or draw */
export const isWriting = (): boolean => isHeld || isFormBegun() || isInField()

/** Whether a new page takes nothing from anybody: they have just come to this screen, or haven't touched it for long. */
export const isUntouched = (): boolean =>
  page?.location?.pathname !== touchedScreen || (Date.now() - touchedAt > REST_MS && !isWriting())
