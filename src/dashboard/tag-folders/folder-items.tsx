/*
 * Shows the commands that fit a folder as one group of menu items.
 */
import { CommandItems } from '@/ui/commands/command-menu'
import { type FolderContext, getFolderCommands } from './folder-commands'

export const FolderItems = ({ context }: { readonly context: FolderContext }) => (
  <CommandItems groups={[getFolderCommands(context)]} context={context} />
)
