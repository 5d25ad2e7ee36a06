import { getOfferedCommands } from '@/document-actions/document-commands'
import type { DocumentRecord } from '@/documents/store/document-records'
import { IntegrationItems } from '@/integrations/platform/integration-actions'
import { CommandItems } from '@/ui/commands/command-menu'

/** What can be done with one document, for its menu */
export function ActionItems({ document }: { readonly document: DocumentRecord }) {
  const { others } = getOfferedCommands([document])
  return (
    <>
      <CommandItems groups={[others]} context={{ documentIds: [document.id] }} />
      <IntegrationItems document={document} />
    </>
  )
}
