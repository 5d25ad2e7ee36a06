import { type ComponentProps, memo, type ReactElement, useRef } from 'react'
import { incrementAnalyticsCounter } from '@/account/usage-events'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { Tooltip } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'

/** A tool as large as a finger needs it */
export const ToolDisc = ({ tool, className }: { readonly tool: ToolDefinition; readonly className?: string }) => (
  <span className={cx('flex size-[42px] items-center justify-center rounded-full bg-back-300', className)}>
    <ToolIcon tool={tool} />
  </span>
)

const TILE = 'flex w-full flex-col items-center gap-1 rounded-lg p-1 text-2xs'

export type TileDragHandlers = Pick<ComponentProps<typeof DragAndDrop>, 'onStart' | 'onMove' | 'onStop'>

interface ToolTileProps {
  readonly tool: ToolDefinition
  readonly isReplacement: boolean
  readonly whyNot: string | undefined
  readonly onPick: (tool: ToolDefinition) => void
  /** Where there is room beside the tiles, they can be dragged onto the toolbar. */
  readonly dragOf: ((tool: ToolDefinition) => TileDragHandlers) | undefined
}

/** It stays as it is while others are searched. */
export const ToolTile = memo(function ToolTile({ tool, isReplacement, whyNot, onPick, dragOf }: ToolTileProps) {
  const wasDragged = useRef(false)
  const { visibleName } = tool
  if (tool.displayOnly) return <UnavailableTool tool={tool} />
  const drag = isReplacement ? undefined : dragOf?.(tool)
  function pick() {
    if (wasDragged.current || whyNot) return
    onPick(tool)
    incrementAnalyticsCounter('QuilloryPDF.webHasAddedToolToToolbar')
  }
  return (
    <DragAndDrop
      lazyStart
      disabled={!drag || whyNot !== undefined}
      onPointerDown={() => {
        wasDragged.current = false
      }}
      {...drag}
      onStart={(event) => {
        wasDragged.current = true
        drag?.onStart?.(event)
      }}
    >
      <Explained text={whyNot}>
        <button
          type="button"
          data-tool={tool.name}
          aria-label={`${isReplacement ? 'Replace with' : 'Add'} tool ${visibleName}`}
          aria-disabled={whyNot ? true : undefined}
          className={cx(TILE, 'group text-fore-200', whyNot ? 'opacity-50' : 'hover:text-fore-100')}
          onClick={pick}
        >
          <span className="relative">
            <ToolDisc tool={tool} className="group-hover:bg-back-400" />
            {!whyNot && (
              <span className="absolute -right-1 -bottom-1 flex size-4 items-center justify-center rounded-full bg-primary-500 text-white opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100">
                <QlIcon icon={isReplacement ? ICON_DEFINITIONS.replace : ICON_DEFINITIONS.plus} width={10} />
              </span>
            )}
          </span>
          {visibleName}
        </button>
      </Explained>
    </DragAndDrop>
  )
})

const Explained = ({ text, children }: { readonly text: string | undefined; readonly children: ReactElement }) =>
  text ? (
    <Tooltip content={text} size="xs">
      {children}
    </Tooltip>
  ) : (
    children
  )

const UnavailableTool = ({ tool }: { readonly tool: ToolDefinition }) => (
  <Tooltip content="Not available on this device" size="xs">
    <div className={cx(TILE, 'text-fore-200 opacity-40 grayscale')}>
      <ToolDisc tool={tool} />
      {tool.visibleName}
    </div>
  </Tooltip>
)
