const LAYERS = '[data-dialog], [role="dialog"], [role="alertdialog"], [data-radix-popper-content-wrapper]'
/** Lies between a question and the page. A press on it takes the focus away, and the question is still to be answered. */
const OPEN_OVERLAY = '[data-overlay][data-state="open"]'

const layerOf = (element: Element | null | undefined) => element?.closest<HTMLElement>(LAYERS) ?? null

const openOverlay = () => document.querySelector(OPEN_OVERLAY)
/** Whether a dialog keeps everything below it from being used. */
export const isDialogOpen = (): boolean => openOverlay() !== null

/** Whether keys belong to a dialog, menu or popover now: to another one than that around `home`, if there is any. */
export const isDialogFocused = (home?: Element | null): boolean =>
  (layerOf(document.activeElement) ?? openOverlay()) !== layerOf(home)

/** Ends the typing in a field. In a window over the page, the keys stay there: Delete would remove what lies below it. */
export function leaveField(field: HTMLElement): void {
  layerOf(field)?.focus({ preventScroll: true })
  field.blur()
}
