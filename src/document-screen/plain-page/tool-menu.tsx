/*
 * Draws the Tools menu and listens for the keys of the same commands. The catalogue is narrowed
 * down once, when the module loads. CommandItems gets the commands in their groups and
 * useCommandKeys gets them as a flat list, so a tool that is filtered out has neither an entry nor
 * a key here.
 */
import { TOOL_GROUP_LABELS, TOOL_GROUPS, TOOL_LIST } from '@/annotations/tool-catalogue'
import { PAGE_TOOL_COMPONENTS } from '@/canvas/tools/page-tools'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import type { DocumentKey } from '@/core/values/document-keys'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'

/** Every tool that works on the pages, in the order of the catalogue's groups */
const TOOLS_BY_GROUP = TOOL_GROUPS.map((group) => ({
  label: `!${TOOL_GROUP_LABELS[group]}` as const,
  groups: [
    TOOL_LIST.filter((tool) => tool.group === group && !tool.legacyTool && PAGE_TOOL_COMPONENTS[tool.name]).map(
      ({ name }) => TOOL_COMMANDS[name],
    ),
  ],
})).filter(({ groups }) => groups.some(({ length }) => length > 0))
/**
 * Derived from the groups, not from the catalogue, so that menu and keys can't drift apart.
 */
const READY_TOOLS = TOOLS_BY_GROUP.flatMap(({ groups }) => groups.flat())

export function ToolMenu({ documentKey }: { readonly documentKey: DocumentKey }) {
  // Called here and not inside the menu's content, so it also runs while the menu is closed.
  useCommandKeys(READY_TOOLS, { documentKey })
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Button
        size={null}
        className="h-control min-w-control shrink-0 justify-center gap-1.5 rounded-md px-2 text-sm text-fore-200"
      >
        Tools
        <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} />
      </DropdownMenu.Button>
      <DropdownMenu.Content align="center">
        <CommandItems groups={[TOOLS_BY_GROUP]} context={{ documentKey }} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
