import { type ReactNode, useEffect } from 'react'
import { matchError, NetworkRequestError } from '@/core/errors'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { getState } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { DocumentInfo, ExternalFileLink, OpenInNativeApp } from '@/document-actions/details/document-info'
import { ThumbnailMultiple, ThumbnailSingle } from '@/document-actions/details/document-preview'
import { type ChosenDocuments, DOCUMENT_COMMANDS, getOfferedCommands } from '@/document-actions/document-commands'
import { AddTagsToDocuments } from '@/document-actions/tags-form'
import {
  fetchDocumentIfStaleAction,
  removeDocumentAction,
  showDocumentError,
} from '@/documents/operations/document-sync'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ServiceItems, useDocumentServices } from '@/integrations/platform/integration-actions'
import { IntegrationLogoIcon } from '@/integrations/platform/integration-icon'
import { getAppDialogs } from '@/ui/app-dialogs'
import type { Command } from '@/ui/commands/command'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageError } from '@/ui/toasts/toasts-slice'

// ---- what is still there ----

/** Milliseconds; whoever walks through a list asks for nothing. */
const REST = 250

function tellMissing(documentId: string): void {
  const { title } = getDocumentById(documentId)(getState()) ?? {}
  const remove = () => removeDocumentAction(documentId)
  messageError(withActions(`${title} has been deleted from another device.`, { 'Remove from the list': remove }), {
    messageId: documentId,
    timeout: 'none',
  })
}

/** The document that is shown may have changed, or be gone. */
function useFreshDocument(document: DocumentRecord | undefined): void {
  const documentId = document && isCloudDocument(document) && !isDocumentDeleted(document) ? document.id : undefined
  useEffect(() => {
    if (!documentId) return
    const check = () =>
      fetchDocumentIfStaleAction(documentId).catch((failure) => {
        // It stays as it was last seen.
        if (NetworkRequestError.is(failure)) return
        matchError(failure, {
          NOT_FOUND: () => tellMissing(documentId),
          '*': () => showDocumentError(failure),
        })
      })
    const timer = setTimeout(check, REST)
    return () => clearTimeout(timer)
  }, [documentId])
}

// ---- what can be done ----

type DocumentCommand = Command<ChosenDocuments>

interface CommandProps {
  readonly command: DocumentCommand
  readonly context: ChosenDocuments
}

const MAIN_LOOKS = new Map<DocumentCommand, Partial<ButtonProps>>([
  [DOCUMENT_COMMANDS.open, { plain: true, color: 'primary' }],
  [DOCUMENT_COMMANDS.share, { plain: true, color: 'cloud' }],
  [DOCUMENT_COMMANDS.upload, { plain: true, color: 'cloud' }],
])

function MainButton({ command, context }: CommandProps) {
  const { label, run } = useCommand(command, context)
  return (
    <Button
      cta
      shape="pill"
      size={null}
      {...(MAIN_LOOKS.get(command) ?? { outline: true, ghost: true })}
      className="min-h-7.5 w-37 justify-center px-2 font-semibold text-xs pointer-coarse:min-h-10 pointer-coarse:w-44 pointer-coarse:text-sm"
      onClick={run}
    >
      {label}
    </Button>
  )
}

interface ItemProps extends Omit<ButtonProps, 'size'> {
  readonly icon?: IconDefinition
}

const Item = ({ icon, className, children, ...rest }: ItemProps) => (
  <Button
    size={null}
    className={cx(
      'min-h-7.5 w-full gap-2.5 rounded-md px-2.5 text-left text-xs pointer-coarse:min-h-11 pointer-coarse:text-sm',
      className,
    )}
    {...rest}
  >
    {icon && <QlIcon icon={icon} width={14} className="shrink-0 text-fore-200" />}
    {children}
  </Button>
)

function CommandItem({ command, context }: CommandProps) {
  const { label, run } = useCommand(command, context)
  const icon = command.icon as IconDefinition
  return (
    <Item icon={icon} onClick={run}>
      {label}
    </Item>
  )
}

/** Where there is room beside the panel, or above a thumb */
const popupPlace = (isWide: boolean) =>
  isWide ? ({ side: 'left', sideOffset: 8 } as const) : ({ side: 'top', sideOffset: 0 } as const)

interface TagsItemProps {
  readonly documents: readonly DocumentRecord[]
  readonly tags: readonly string[] | undefined
  readonly isWide: boolean
}

function TagsItem({ documents, tags, isWide }: TagsItemProps) {
  const own = documents.length === 1 ? (documents[0]?.tags ?? []) : []
  return (
    <>
      <AddTagsToDocuments documents={documents} tags={tags} {...popupPlace(isWide)}>
        <Item icon={ICON_DEFINITIONS.tag}>{own.length > 0 ? `Tags (${own.length})` : 'Add tags'}</Item>
      </AddTagsToDocuments>
      {own.length > 0 && (
        <ul className="flex flex-wrap gap-1 pt-0.5 pb-2 pl-8.5" aria-label="Tags">
          {own.map((tag) => (
            <li
              key={tag}
              className="max-w-full truncate rounded-full bg-back-300 px-2 font-semibold text-2xs text-fore-200 leading-5"
            >
              {tag}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

interface ServiceMenusProps {
  readonly document: DocumentRecord
  readonly isWide: boolean
}

/** One menu for each connected service that can do something with the document */
const ServiceMenus = ({ document, isWide }: ServiceMenusProps) =>
  useDocumentServices(document).map(({ manifest: { type, name = type }, entries }) => (
    <DropdownMenu.Root key={type}>
      <DropdownMenu.Trigger asChild>
        <Item>
          <IntegrationLogoIcon integrationType={type} alt="" width={13} className="mr-px shrink-0" />
          {name}
        </Item>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start" {...popupPlace(isWide)}>
        <ServiceItems entries={entries} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  ))

/** There is more to do with the document after these. */
const STAYS_ON_PHONES = new Set<DocumentCommand>([DOCUMENT_COMMANDS.open, DOCUMENT_COMMANDS.rename])
const STAYS = new Set([...STAYS_ON_PHONES, DOCUMENT_COMMANDS.share, DOCUMENT_COMMANDS.upload])

// ---- all together ----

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
