import type { ComponentProps } from 'react'
import { KEY_FOCUS, keepFocusForKeys } from '@/ui/kit/key-focus'
import { Popover } from '@/ui/kit/popover'

/** What opens from a button of a toolbar */
export const BarPopover = (props: ComponentProps<typeof Popover.Content>) => (
  <Popover.Content sideOffset={6} onCloseAutoFocus={keepFocusForKeys} {...KEY_FOCUS} {...props} />
)
