import type { ReactNode } from 'react'
import { TOOL_CATALOGUE, type ToolId } from '@/annotations/tool-catalogue'
import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { selectCurrentToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { canRedo, canUndo, canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { BarButton } from './bar-button'
import { OpenButton } from './open-button'
import { saveCopy } from './save-copy'
import { PageNumber, Zoom } from './view-controls'

/** A phone has room for the first ones. */
const TOOLS = ['pan', 'select', 'ink', 'highlighter', 'arrow', 'rectangle', 'ellipse'] as const satisfies ToolId[]
const PHONE_TOOLS: readonly ToolId[] = TOOLS.slice(0, 4)

export const BAR_HEIGHT = 44

const Divider = () => <span className="mx-1 h-5 w-px shrink-0 bg-shade-200 max-sm:hidden" />

function Tools() {
  const current = useStoreSelector((state) => selectCurrentToolRecord(state)?.id)
  return TOOLS.map((id) => (
    <BarButton
      key={id}
      data-toolbar-item={id === current ? 'active' : ''}
      label={TOOL_CATALOGUE[id].visibleName}
      className={PHONE_TOOLS.includes(id) ? undefined : 'max-[539px]:hidden'}
      isChosen={id === current}
      onClick={() => void dispatch(setCurrentTool(id))}
    >
      <ToolIcon toolId={id} disabled={id !== current} />
    </BarButton>
  ))
}

function History({ documentKey }: { readonly documentKey: DocumentKey }) {
  const hasUndo = useStoreSelector(canUndo(documentKey))
  const hasRedo = useStoreSelector(canRedo(documentKey))
  return (
    <>
      <BarButton
        label="Undo"
        icon={ICON_DEFINITIONS.undo}
        disabled={!hasUndo}
        onClick={() => canvasHistoryBookUndo(documentKey)}
      />
      <BarButton
        label="Redo"
        icon={ICON_DEFINITIONS.redo}
        disabled={!hasRedo}
        onClick={() => canvasHistoryBookRedo(documentKey)}
      />
    </>
  )
}

function Bar({ children }: { readonly children?: ReactNode }) {
  return (
    <header
      className="dark absolute inset-x-0 top-0 z-20 flex items-center gap-0.5 bg-back-100 px-2 text-fore-100"
      style={{ height: BAR_HEIGHT }}
    >
      <Logo dark width={20} className="mx-1.5 shrink-0 max-sm:hidden" />
      <TooltipGroup>{children}</TooltipGroup>
    </header>
  )
}

/** All that can be done with an open document */
export function DocumentBar({ document }: { readonly document: DocumentHandle }) {
  const title = useStoreSelector((state) => getDocumentById(document.id)(state)?.title)
  return (
    <Bar>
      <OpenButton size="xs" className="gap-1.5 rounded-md px-2 text-fore-200 max-sm:h-9" aria-label="Open a file">
        <QlIcon icon={ICON_DEFINITIONS.folder} width={16} />
        <span className="max-lg:hidden">Open</span>
      </OpenButton>
      <h1 className="mx-2 min-w-0 flex-1 truncate text-sm font-semibold max-md:hidden">{title}</h1>
      <Divider />
      <Tools />
      <Divider />
      <History documentKey={document.documentKey} />
      <Divider />
      <PageNumber />
      <Zoom />
      <Button
        primary
        plain
        size="xs"
        className="ml-auto gap-1.5 rounded-md px-2.5 max-sm:h-9 md:ml-2"
        aria-label="Save a copy"
        onClick={() => saveCopy(document)}
      >
        <QlIcon icon={ICON_DEFINITIONS.download} width={14} />
        <span className="max-lg:hidden">Save a copy</span>
      </Button>
    </Bar>
  )
}
