/** A press on the canvas takes the focus out of the fields that lie over it. */
export function leaveUiInput(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && activeElement.hasAttribute('data-ui-input')) activeElement.blur()
}

/** So that the keys reach the canvas and no text field */
export function focusActiveToolbarItem(): void {
  const item =
    document.querySelector<HTMLElement>('[data-toolbar-item="active"]') ??
    document.querySelector<HTMLElement>('[data-toolbar-item]')
  item?.focus({ preventScroll: true })
}

/** Whether keys belong to a dialog, menu or popover now */
export const isDialogFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-dialog], [role="dialog"], [data-radix-popper-content-wrapper]'))
