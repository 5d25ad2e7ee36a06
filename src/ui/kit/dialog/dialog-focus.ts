const LAYERS = '[data-dialog], [role="dialog"], [data-radix-popper-content-wrapper]'

const layerOf = (element: Element | null | undefined) => element?.closest(LAYERS) ?? null

/** Whether keys belong to a dialog, menu or popover now: to another one than that around `home`, if there is any. */
export const isDialogFocused = (home?: Element | null): boolean => layerOf(document.activeElement) !== layerOf(home)
