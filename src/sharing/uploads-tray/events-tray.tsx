import { DismissableLayer } from 'radix-ui/internal'
import { type ReactNode, useEffect, useState } from 'react'
import { getCustomTemplates } from '@/account/custom-templates'
import { openNewDocumentDialog } from '@/builder/new-document/open-dialog'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import { openDocuments } from '@/document-actions/open-in-tab'
import { hasAnySelection } from '@/documents/annotations/selection'
import { removeDocumentAction } from '@/documents/operations/local-removal'
import type { DocumentRecord } from '@/documents/store/document-records'
import { fileUploadsDeleteAction } from '@/services/uploads'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { forgetShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { LongName } from '@/ui/kit/long-name'
import { ProgressBar, ProgressRing } from '@/ui/kit/progress'
import { interpolateMessage, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { type UploadEvent, type UploadGroup, useRevokedDocuments, useUploadGroups } from './upload-events'

const Disc = ({ icon, color }: { readonly icon: IconDefinition; readonly color: string }) => (
  <span className={cx('grid size-7 shrink-0 place-items-center rounded-full text-white', color)}>
    <QlIcon icon={icon} width={14} />
  </span>
)

const colorOf = ({ state }: Pick<UploadGroup, 'state'>) => (state === 'failed' ? 'bg-danger-500' : 'bg-primary-500')
const iconOf = ({ kind }: UploadGroup) =>
  kind === 'cloudDocument' ? ICON_DEFINITIONS.cloudCheck : ICON_DEFINITIONS.document

// ---- small ----

interface CondensedProps {
  readonly uploads: UploadGroup | undefined
  readonly revokedCount: number
  readonly onClick: () => void
  readonly className: string
}

function Condensed({ uploads, revokedCount, onClick, className }: CondensedProps) {
  const count = uploads?.events.length ?? revokedCount
  const label = uploads ? `Uploads: ${count}` : `Documents unavailable: ${count}`
  return (
    <button
      type="button"
      aria-label={label}
      onClick={onClick}
      className={cx(
        'animate-in fade-in-0 slide-in-from-bottom-4 m-6 grid size-16 place-items-center rounded-full border border-fore-500 bg-back-100 shadow-md duration-200',
        className,
      )}
    >
      {uploads && (
        <ProgressRing
          progress={uploads.progress}
          thickness={6}
          className={cx(
            'absolute inset-0 transition-opacity duration-500',
            uploads.state === 'failed' ? 'text-danger-500' : 'text-primary-500',
            uploads.state === 'done' && 'opacity-0',
          )}
        />
      )}
      <span className="relative">
        <Disc
          icon={uploads ? iconOf(uploads) : ICON_DEFINITIONS.document}
          color={uploads ? colorOf(uploads) : 'bg-danger-500'}
        />
        <span className="absolute -top-2 -right-2 grid size-[21px] place-items-center rounded-full bg-secondary-500 text-2xs font-semibold text-white tabular-nums">
          {uploads?.state === 'done' ? <QlIcon icon={ICON_DEFINITIONS.check} width={10} /> : count}
        </span>
      </span>
    </button>
  )
}

// ---- large ----

interface GroupProps {
  readonly disc: ReactNode
  readonly title: string
  readonly onClear: () => void
  readonly children: ReactNode
}

const Group = ({ disc, title, onClear, children }: GroupProps) => (
  <section className="border-fore-500 not-first:border-t px-4 py-3">
    <header className="flex items-center gap-3 pr-9">
      {disc}
      <h2 className="min-w-0 grow font-semibold text-sm">{title}</h2>
      <Button size="sm" onClick={onClear}>
        Clear all
      </Button>
    </header>
    {children}
  </section>
)

const WORK: Readonly<Partial<Record<UploadEvent['state'], string>>> = {
  waiting: 'Optimizing',
  sending: 'Uploading',
  syncing: 'Syncing',
}

function Upload({ upload, title, state, reason }: UploadEvent) {
  const { kind, id, progress } = upload
  const remove = () => fileUploadsDeleteAction(kind, [id])
  const template = useStoreSelector((root) => (kind === 'documentTemplate' ? getCustomTemplates(root)[id] : undefined))
  const use =
    kind === 'cloudDocument'
      ? { name: 'Open', run: () => openDocuments([id]) }
      : template && { name: 'Create document', run: () => openNewDocumentDialog({ template }) }
  const percent = state === 'sending' && progress > 0 ? ` ${Math.floor(progress * 100)}%` : ''
  return (
    <li className="border-fore-500 py-2 not-first:border-t">
      <div className="flex min-h-8 items-center gap-2">
        {state === 'failed' && <QlIcon icon={ICON_DEFINITIONS.error} width={16} className="shrink-0 text-negative" />}
        <span className="min-w-0 grow">
          <LongName name={title} className={cx('text-sm', state === 'failed' && 'font-semibold text-negative')} />
          {reason && <span className="block text-fore-200 text-xs">{reason}</span>}
        </span>
        <span className="shrink-0 text-fore-200 text-xs tabular-nums">{WORK[state] && `${WORK[state]}${percent}`}</span>
        {state === 'done' && use && (
          <Button
            plain
            primary
            size="sm"
            onClick={() => {
              remove()
              // It takes the place of the dialogs below the tray.
              forgetShownDialogs()
              use.run()
            }}
          >
            {use.name}
          </Button>
        )}
        {state !== 'syncing' && !(state === 'done' && kind === 'cloudDocument') && (
          <IconButton
            label={state === 'failed' || state === 'done' ? 'Remove from this list' : 'Cancel the upload'}
            icon={ICON_DEFINITIONS.cross}
            className="scale-75 rounded-full"
            onClick={remove}
          />
        )}
      </div>
      {state === 'sending' && (
        <ProgressBar progress={progress * 100} aria-label={title} className="mt-1 bg-back-300 dark:bg-back-300" />
      )}
    </li>
  )
}

const TITLES = {
  cloudDocument: { failed: 'Cloud uploads error', running: 'Cloud uploads', done: 'Cloud uploads complete' },
  documentTemplate: { failed: 'Template uploads error', running: 'Template uploads', done: 'Template uploads' },
} as const

/** What is still running stays. */
const clearUploads = ({ kind, events }: UploadGroup) =>
  fileUploadsDeleteAction(
    kind,
    events.filter(({ state }) => state === 'done' || state === 'failed').map(({ upload }) => upload.id),
  )

const Uploads = (group: UploadGroup) => (
  <Group
    disc={<Disc icon={iconOf(group)} color={colorOf(group)} />}
    title={TITLES[group.kind][group.state]}
    onClear={() => clearUploads(group)}
  >
    <ul className="mt-1">
      {group.events.map((event) => (
        <Upload key={event.upload.id} {...event} />
      ))}
    </ul>
  </Group>
)

const Revoked = ({ documents }: { readonly documents: readonly DocumentRecord[] }) => (
  <Group
    disc={<Disc icon={ICON_DEFINITIONS.document} color="bg-danger-500" />}
    title={translate(documents.length > 1 ? 'document.accessRevoked.title.plural' : 'document.accessRevoked.title')}
    onClear={() => {
      for (const { id } of documents) removeDocumentAction(id)
    }}
  >
    <p className="mt-1 whitespace-pre-line text-fore-200 text-xs">
      {interpolateMessage(translate('document.accessRevoked.description'), {
        revokeAction: translate('document.accessRevoked.action'),
      })}
    </p>
    <ul className="mt-1">
      {documents.map(({ id, title }) => (
        <li key={id} className="flex min-h-10 items-center gap-2 border-fore-500 not-first:border-t text-sm">
          <LongName name={title ?? ''} className="mr-auto" />
          <Button danger size="sm" onClick={() => removeDocumentAction(id)}>
            Delete
          </Button>
        </li>
      ))}
    </ul>
  </Group>
)

// ---- both ----

/** A dialog below the tray doesn't take a press on it for one beside itself, which would close it. */
const OverDialogs = ({ children }: { readonly children: ReactNode }) => (
  <DismissableLayer.Branch className="pointer-events-auto contents">{children}</DismissableLayer.Branch>
)

interface EventsTrayProps {
  /** The one that is open */
  readonly documentId: string | undefined
}

/** What goes on in the background: a button in the corner, which opens to a list */
export function EventsTray({ documentId }: EventsTrayProps) {
  const groups = useUploadGroups()
  const allRevoked = useRevokedDocuments()
  const revoked = documentId ? [] : allRevoked
  const [isOpen, setIsOpen] = useState(false)
  const isMobile = !useBreakpoint('lg')
  const hasSelection = useStoreSelector(hasAnySelection) && documentId !== undefined
  const isEmpty = groups.length === 0 && revoked.length === 0
  const documents = groups.find(({ kind }) => kind === 'cloudDocument')
  const isShown = documents?.events.some(({ upload }) => upload.id === documentId)
  useEffect(() => {
    if (isEmpty) setIsOpen(false)
  }, [isEmpty])
  // Whoever looks at the document sees that it is there.
  useEffect(() => {
    if (isShown && documents?.state === 'done') clearUploads(documents)
  }, [isShown, documents])
  if (isEmpty) return null
  // Above the bars at the lower edge
  const place = cx('fixed right-0 z-[1001]', isMobile ? 'bottom-[52px]' : documentId ? 'bottom-9' : 'bottom-0')
  if (!isOpen) {
    // The bar of the selected markups lies there, too; dialogs on a phone have their buttons there.
    const className = cx(place, isMobile && 'z-[999]', isMobile && hasSelection && 'bottom-[106px]')
    const look = { uploads: groups[0], revokedCount: revoked.length, className }
    return (
      <OverDialogs>
        <Condensed {...look} onClick={() => setIsOpen(true)} />
      </OverDialogs>
    )
  }
  return (
    <OverDialogs>
      <section
        aria-label="Events"
        className={cx(
          'animate-in fade-in-0 slide-in-from-bottom-4 max-h-[40%] w-[460px] max-w-full overflow-y-auto border border-fore-500 bg-back-100 text-fore-100 shadow-md duration-200 sm:m-4 sm:rounded-md',
          place,
        )}
      >
        <IconButton
          label="Fold"
          icon={ICON_DEFINITIONS.chevronDown}
          className="absolute top-3 right-3 z-1"
          onClick={() => setIsOpen(false)}
        />
        {groups.map((group) => (
          <Uploads key={group.kind} {...group} />
        ))}
        {revoked.length > 0 && <Revoked documents={revoked} />}
      </section>
    </OverDialogs>
  )
}
