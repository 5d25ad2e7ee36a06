import { type ChosenDocuments, DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import { AddTagsToDocuments } from '@/document-actions/tags-form'
import type { DocumentRecord } from '@/documents/store/document-records'
import { ServiceItems, useDocumentServices } from '@/integrations/platform/integration-actions'
import { IntegrationLogoIcon } from '@/integrations/platform/integration-icon'
import type { Command } from '@/ui/commands/command'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'

export type DocumentCommand = Command<ChosenDocuments>

interface CommandProps {
  readonly command: DocumentCommand
  readonly context: ChosenDocuments
}

const MAIN_LOOKS = new Map<DocumentCommand, Partial<ButtonProps>>([
  [DOCUMENT_COMMANDS.open, { plain: true, color: 'primary' }],
  [DOCUMENT_COMMANDS.share, { plain: true, color: 'cloud' }],
  [DOCUMENT_COMMANDS.upload, { plain: true, color: 'cloud' }],
])

export function MainButton({ command, context }: CommandProps) {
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

export const Item = ({ icon, className, children, ...rest }: ItemProps) => (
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

export function CommandItem({ command, context }: CommandProps) {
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

export function TagsItem({ documents, tags, isWide }: TagsItemProps) {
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
export const ServiceMenus = ({ document, isWide }: ServiceMenusProps) =>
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
