import { useMemo } from 'react'
import type { ToolbarTool } from '@/canvas/toolbox/toolbar-records'
import { defineShortcut, type KeyName } from '@/core/keyboard/keys'
import type { DocumentKey } from '@/core/values/document-keys'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { pressFavorite } from './favorite-tool'

/** 1 to 9 press the first tools, 0 the last one. */
export function useDigits(tools: readonly ToolbarTool[], documentKey: DocumentKey): void {
  const commands = useMemo(
    () =>
      Array.from({ length: 10 }, (_, digit): KeyCommand => {
        const tool = tools.at(digit - 1)
        return {
          id: `favorite ${digit}`,
          label: '!Favorite tool',
          shortcuts: [defineShortcut(String(digit) as KeyName)],
          hasKeys: (state) => tool !== undefined && can('document/markup', getDocumentRole(documentKey)(state)),
          run: () => tool && pressFavorite(tool, documentKey),
        }
      }),
    [tools, documentKey],
  )
  useCommandKeys(commands, undefined)
}
