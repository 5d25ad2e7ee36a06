import { getState } from '@/core/store/access'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { downloadDocument } from './download'

interface OpenDocument {
  readonly document: DocumentHandle
}

export const DOCUMENT_COMMANDS = {
  download: {
    id: 'download',
    label: 'document.download',
    icon: ICON_DEFINITIONS.download,
    whyNot: (state, { document }) =>
      getDocumentPageIds(document.documentKey)(state).length === 0 ? 'document.opening' : undefined,
    run: ({ document }) => downloadDocument(document),
    explainFailure: ({ document }) => {
      const { title } = getDocumentById(document.id)(getState()) ?? {}
      return `No copy of "${title}" could be saved. Your markups are still here: try again.`
    },
  },
} satisfies Record<string, Command<OpenDocument>>
