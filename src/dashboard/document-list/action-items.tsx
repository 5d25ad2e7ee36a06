import { getOfferedCommands } from '@/document-actions/document-commands'
import type { DocumentRecord } from '@/documents/store/document-records'
import { IntegrationItems } from '@/integrations/platform/integration-actions'
import { CommandItems } from '@/ui/commands/command-menu'

interface ActionItemsProps {
  readonly documents: readonly DocumentRecord[]
  /** Also what an entry does by a click or a button of its own */
  readonly withOpening?: boolean
}

/** What can be done with documents, for their menu */
export function ActionItems({ documents, withOpening = false }: ActionItemsProps) {
  const { main, others } = getOfferedCommands(documents)
  const [single] = documents.length === 1 ? documents : []
  return (
    <>
      <CommandItems
        groups={withOpening && main.length > 0 ? [main, others] : [others]}
        context={{ documentIds: documents.map(({ id }) => id) }}
      />
      {single && <IntegrationItems document={single} />}
    </>
  )
}
