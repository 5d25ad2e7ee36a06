import { HISTORY_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import { CommandButton } from '@/ui/commands/command-button'
import { ToolbarRow } from '@/ui/commands/toolbar'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { useMessagesBelow } from '@/ui/toasts/bars'
import { AddToFavorite } from '../toolbars/toolbar-dock/add-to-favorite'
import { DOCUMENT_COMMANDS } from './document-commands'
import { OpenButton } from './open-button'
import { PropertiesButton } from './properties-button'
import { PageNumber, Zoom } from './view-controls'

export const BAR_HEIGHT = 44

function SaveCopyButton({ document }: { readonly document: DocumentHandle }) {
  const { label, whyNot, run } = useCommand(DOCUMENT_COMMANDS.saveCopy, { document })
  return (
    <Button
      primary
      plain
      size={null}
      className="ml-1 h-control min-w-control justify-center rounded-md px-2.5 text-sm max-lg:px-0"
      aria-label={label}
      disabled={whyNot !== undefined}
      onClick={run}
    >
      <QlIcon icon={ICON_DEFINITIONS.download} width={14} />
      <span className="max-lg:hidden">{label}</span>
    </Button>
  )
}

/** All that can be done with an open document */
export function DocumentBar({ document }: { readonly document: DocumentHandle }) {
  const { documentKey } = document
  const title = useStoreSelector((state) => getDocumentById(document.id)(state)?.title)
  return (
    <header
      ref={useMessagesBelow()}
      className="dark absolute inset-x-0 top-0 z-20 bg-back-100 px-2 text-fore-100"
      style={{ height: BAR_HEIGHT }}
    >
      <TooltipGroup>
        <ToolbarRow
          start={
            <>
              <Logo dark width={20} className="mx-1.5 shrink-0 max-sm:hidden" />
              <OpenButton
                size={null}
                className="h-control min-w-control justify-center rounded-md px-2 text-sm text-fore-200"
                aria-label="Open a file"
              >
                <QlIcon icon={ICON_DEFINITIONS.folder} width={16} />
                <span className="max-xl:hidden">Open</span>
              </OpenButton>
              <h1 className="mx-2 w-0 flex-1 truncate text-sm font-semibold max-md:hidden">{title}</h1>
            </>
          }
          end={
            <>
              <CommandButton command={HISTORY_COMMANDS.undo} context={{ documentKey }} />
              <CommandButton command={HISTORY_COMMANDS.redo} context={{ documentKey }} />
              <PageNumber />
              <Zoom documentKey={documentKey} />
              <SaveCopyButton document={document} />
            </>
          }
        >
          <PropertiesButton />
          <AddToFavorite />
        </ToolbarRow>
      </TooltipGroup>
    </header>
  )
}
