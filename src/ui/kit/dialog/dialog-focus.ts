/** Whether keys belong to a dialog, menu or popover now */
export const isDialogFocused = (): boolean =>
  Boolean(document.activeElement?.closest('[data-dialog], [role="dialog"], [data-radix-popper-content-wrapper]'))
