import { HISTORY_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { runCommand } from '@/ui/commands/command'
import { CommandButton } from '@/ui/commands/command-button'

/** Who may only read sees the buttons, but has nothing to take back. */
export function UndoRedo({ documentKey }: { readonly documentKey: DocumentKey }) {
  const canMarkup = can('document/markup', useStoreSelector(getDocumentRole(documentKey)))
  return (
    <div className="flex items-center gap-0.5" inert={!canMarkup}>
      {[HISTORY_COMMANDS.undo, HISTORY_COMMANDS.redo].map((command) => (
        <CommandButton
          key={command.id}
          command={command}
          context={{ documentKey }}
          // Steps wait for each other. A button that waited for its step would overlook the next press.
          onClick={() => void runCommand(command, { documentKey })}
        />
      ))}
    </div>
  )
}
