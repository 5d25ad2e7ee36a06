import type { ReactNode } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { pluralize } from '@/core/values/text'
import { DocumentInfo, ExternalFileLink, OpenInNativeApp } from '@/document-actions/details/document-info'
import { ThumbnailMultiple, ThumbnailSingle } from '@/document-actions/details/document-preview'
import { DOCUMENT_COMMANDS, getOfferedCommands } from '@/document-actions/document-commands'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getAppDialogs } from '@/ui/app-dialogs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { translate } from '@/ui/messages/lookup'
import { useFreshDocument } from './fresh-document'
import { CommandItem, type DocumentCommand, Item, MainButton, ServiceMenus, TagsItem } from './panel-items'

/** There is more to do with the document after these. */
const STAYS_ON_PHONES = new Set<DocumentCommand>([DOCUMENT_COMMANDS.open, DOCUMENT_COMMANDS.rename])
const STAYS = new Set([...STAYS_ON_PHONES, DOCUMENT_COMMANDS.share, DOCUMENT_COMMANDS.upload])

interface HeaderProps {
  readonly count: number
  readonly isWide: boolean
  readonly onClose: () => void
}

const Header = ({ count, isWide, onClose }: HeaderProps) => (
  <Button
    size={null}
    aria-label={count > 1 ? `Unselect ${count} documents` : 'Close'}
    className="relative h-10 w-full shrink-0 rounded-none px-4"
    onClick={onClose}
  >
    <QlIcon icon={isWide ? ICON_DEFINITIONS.arrowLeft : ICON_DEFINITIONS.close} width={14} className="text-fore-200" />
    {isWide && count > 1 && (
      <span className="absolute inset-0 m-auto flex h-fit w-fit items-center gap-1.5 font-semibold text-xs">
        {count} selected
        <QlIcon icon={ICON_DEFINITIONS.close} width={8} className="box-content rounded-full bg-back-300 p-1" />
      </span>
    )}
  </Button>
)

const Group = ({ children }: { readonly children: ReactNode }) => (
  <div className="w-full border-fore-500 border-t px-2 py-1.5">{children}</div>
)

interface DocumentPanelProps {
  readonly documents: readonly DocumentRecord[]
  /** All that are known */
  readonly tags?: readonly string[] | undefined
  /** It is on the screen already. */
  readonly withoutOpen?: boolean
  readonly onDelete?: (() => void) | undefined
  /** Closes the panel, or leaves nothing selected. */
  readonly onUnselect: () => void
}

/** One or several documents, with all that can be done to them */
export function DocumentPanel(props: DocumentPanelProps) {
  const { documents, tags, withoutOpen = false, onDelete, onUnselect } = props
  const isWide = useBreakpoint('lg')
  const [first] = documents
  const single = documents.length === 1 ? first : undefined
  useFreshDocument(single)
  if (!first) return null
  const { main, others } = getOfferedCommands(documents)
  const documentIds = documents.map(({ id }) => id)
  const size = isWide ? 140 : 110
  const onDone = (command: DocumentCommand) => () => {
    if (command === DOCUMENT_COMMANDS.delete) onDelete?.()
    if (!(isWide ? STAYS : STAYS_ON_PHONES).has(command)) onUnselect()
  }
  const shown = withoutOpen ? main.filter((command) => command !== DOCUMENT_COMMANDS.open) : main
  return (
    <section
      aria-label={pluralize('Document', documents.length)}
      className="flex min-h-0 w-full flex-col items-center overflow-y-auto"
    >
      <Header count={documents.length} isWide={isWide} onClose={onUnselect} />
      <div className="flex w-full max-w-80 flex-col items-center pt-3 pb-4">
        {single ? (
          <ThumbnailSingle key={single.id} document={single} size={size} />
        ) : (
          <ThumbnailMultiple documents={documents} size={size} />
        )}
      </div>
      {shown.length > 0 && (
        <div className="grid gap-1.5 pb-3">
          {shown.map((command) => (
            <MainButton key={command.id} command={command} context={{ documentIds, onDone: onDone(command) }} />
          ))}
        </div>
      )}
      <Group>
        {/* A wide screen has it in the header. */}
        {!isWide && single && isCloudDocument(single) && !isDocumentDeleted(single) && (
          <Item
            icon={ICON_DEFINITIONS.usersAlt}
            onClick={() => {
              onUnselect()
              getAppDialogs().openMemberList?.(single.id)
            }}
          >
            {translate('collaboration.memberList.title')}
          </Item>
        )}
        {others.map((command) => (
          <CommandItem key={command.id} command={command} context={{ documentIds, onDone: onDone(command) }} />
        ))}
        {documents.every((document) => isCloudDocument(document) && !isDocumentDeleted(document)) && (
          <TagsItem documents={documents} tags={tags} isWide={isWide} />
        )}
        {single && !isDocumentDeleted(single) && <ServiceMenus document={single} isWide={isWide} />}
      </Group>
      {single && (
        <div className="w-full border-fore-500 border-t pb-2">
          <DocumentInfo document={single} />
          <OpenInNativeApp document={single} />
          <ExternalFileLink document={single} />
        </div>
      )}
    </section>
  )
}
