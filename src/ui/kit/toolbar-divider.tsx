/** Between groups of buttons in a row */
export const ToolbarDivider = () => (
  <span aria-hidden data-toolbar-divider className="mx-1.5 h-5 w-px shrink-0 bg-shade-200" />
)
