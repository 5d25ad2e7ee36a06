import { type ComponentType, type ReactNode, useMemo, useRef } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { type CatalogueToolId, getTool, PAN_TOOL, SELECT_TOOL, TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import type { ToolSettings } from '@/annotations/tool-styles'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { transformPoint } from '@/core/geometry/matrices'
import { pathToString, pointsToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { makeRect, rectCorners } from '@/core/geometry/rectangles'
import { useDocumentEvent } from '@/core/hooks/effects'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { canvasBookSelectionClearAll, hasAnySelection } from '@/documents/annotations/selection'
import { getTextSelect, setSelectionMenuContextMenuPoint, setTextSelect } from '@/documents/store/viewer-state'
import { useCommandKeys } from '@/ui/commands/command-keys'
import type { CursorGlyph } from '../graphics/cursors'
import {
  copySelectionToClipboard,
  cutSelectionToClipboard,
  hasDocumentTextSelection,
} from '../interaction/clipboard/copying'
import { pasteAnnotationsAction } from '../interaction/clipboard/pasting'
import { PAGE_MARKUP_COMMANDS } from '../interaction/context-menu/page-menu-commands'
import { useFileDrop } from '../interaction/file-drop'
import { fromCanvasEscape, isClipboardForCanvas, isForCanvas } from '../interaction/gestures/canvas-keys'
import { isAskedByKey } from '../interaction/gestures/context-menu'
import type { InteractionHost, PageInteraction } from '../interaction/gestures/page-interaction'
import { usePageInteraction } from '../interaction/gestures/use-page-interaction'
import type { GripperOptions } from '../interaction/grippers/grippers'
import { InteractionLayers } from '../interaction/interaction-layers'
import { TextEditor } from '../interaction/text-editor'
import { renderToolCursorIcon } from '../interaction/tool-icons'
import { selectCurrentToolRecord, setCurrentTool } from '../toolbox/current-tool'
import { getToolsAnnotation } from '../toolbox/edited-annotation'
import { closeToolMenu } from '../toolbox/tool-menu'
import { pageIndexAt } from '../viewport/pointer-surface/gesture-events'
import { Playground, usePointerSurface, useStream } from '../viewport/pointer-surface/playground'
import type { PointerSurface } from '../viewport/pointer-surface/pointer-surface'
import { tellPageToolStart } from '../viewport/tool-events'
import { useViewport } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { useViewportScale } from '../viewport/viewport-scale'
import { selectInterruptedTool } from './unfinished-shape'

/** What a tool has been used for */
interface ToolUse {
  readonly pageKey: PageKey
  readonly annotations?: readonly AnnotationRecord[]
}

type PageHost = Omit<InteractionHost, 'tool' | 'isSelectMode' | 'hasCreationPoints' | 'snapPoints'>

/** What a page gives to the tool that works on it */
export interface PageToolProps extends PageHost {
  /** The page's place in the viewport's scene */
  readonly viewportIndex: number
  /** Instead of the tool that the user has chosen */
  readonly actualTool?: ToolSettings | undefined
  readonly onUsed?: ((tool: ToolSettings, use: ToolUse) => void) | undefined
  readonly closeContextMenu?: (() => void) | undefined
  readonly forceAllowTouch?: boolean | undefined
  readonly getScale?: (() => number) | undefined
}

export type PageToolComponent = ComponentType<PageToolProps>

/** What a tool tells of itself */
export interface PageToolOptions extends Pick<InteractionHost, 'isSelectMode' | 'hasCreationPoints' | 'snapPoints'> {
  /** A pointer that is held still is at work. */
  readonly noLongPress?: boolean
  /** Escape leaves the tool also while it holds an unfinished markup. */
  readonly leaveEscape?: boolean
  /** Ends what the tool waits for. Returns false when there is nothing, and Escape goes on. */
  readonly onEscape?: () => boolean
}

/** A tool in use on a page */
export interface PageTool {
  readonly page: PageToolProps
  readonly tool: ToolSettings
  readonly viewport: ViewportInstance | null
  readonly surface: PointerSurface
  readonly interaction: PageInteraction
  readonly glyph: CursorGlyph
}

const LEFT_BUTTON = 0
const NO_TOOL: ToolSettings = { name: SELECT_TOOL }

const escapes$ = fromCanvasEscape()
const PAGE_MARKUP_KEYS = Object.values(PAGE_MARKUP_COMMANDS)

/** Every press on a page closes what the canvas itself has opened over it. */
function startPageTool(press: PointerEvent, page: PageToolProps): void {
  page.closeContextMenu?.()
  // Everybody who follows the state would have to look for a change.
  if (getState().documentViewer?.selectionMenu.contextMenuPoint) setSelectionMenuContextMenuPoint(null)
  if (press.button !== LEFT_BUTTON) return
  closeToolMenu()
  tellPageToolStart()
}

/** One step back: a move of the selection, what the tool waits for, the selection, then the tool itself. */
function stepBack(
  transform: PageInteraction['transform'],
  { leaveEscape, onEscape }: Pick<PageToolOptions, 'leaveEscape' | 'onEscape'>,
): void {
  if (transform.isTransforming) return void transform.cancel()
  if (onEscape?.()) return
  if (hasAnySelection(getState())) return void canvasBookSelectionClearAll()
  if (getToolsAnnotation() && !leaveEscape) return
  dispatch(setCurrentTool(PAN_TOOL))
  // Words go with the tool that is put away, but the hand stays.
  if (getTextSelect(getState())) setTextSelect(null)
  closeToolMenu()
}

function useClipboard({ page, viewport, surface, interaction }: PageTool): void {
  const { pageId, pageIndex, dimensions, canMarkup, viewportIndex } = page
  const isForSelection = () =>
    isClipboardForCanvas() && interaction.state.markups.selection.length > 0 && !hasDocumentTextSelection()
  const selected = interaction.state.markups.changedSelectedAnnotations

  useDocumentEvent('copy', (event) => {
    if (isForSelection()) dispatch(copySelectionToClipboard(pageId, [], selected, event)).catch(reportError)
  })
  useDocumentEvent('cut', (event) => {
    if (isForSelection()) dispatch(cutSelectionToClipboard(pageId, [], selected, event)).catch(reportError)
  })

  useDocumentEvent('paste', (event) => {
    if (!canMarkup || !isClipboardForCanvas()) return
    const pointer = surface.pointerNow()
    const pointedPage = pageIndexAt(pointer?.target ?? null)
    const paste = (at: PagePoint) => dispatch(pasteAnnotationsAction(pageId, at, event)).catch(reportError)
    if (pointer && pointedPage === pageIndex) return void paste(surface.mapMouse(pointer))
    if (pointedPage !== null || viewport?.getCurrentItem() !== viewportIndex) return
    paste(transformPoint({ x: dimensions.width / 2, y: dimensions.height / 2 }, dimensions.inverseMatrix))
  })
}

/**
 * What all tools on a page have in common: the pointer, the selection with all that can be done to it, the keys and the
 * clipboard. Give the answer to a `Base`, and add the tool's own gestures with `useDragAndDrop` and `useQuickClick`.
 */
export function usePageTool(page: PageToolProps, options: PageToolOptions = {}): PageTool {
  const { noLongPress, leaveEscape, onEscape, ...state } = options
  const viewport = useViewport()
  const currentTool = useStoreSelector(selectCurrentToolRecord)
  const settings = page.actualTool ?? currentTool ?? NO_TOOL
  const tool = useMemo(() => ({ ...getTool(settings.name), ...settings }), [settings])
  const latest = useRef<PageInteraction>(null)
  const surface = usePointerSurface({
    dimensions: page.dimensions,
    getScale: page.getScale,
    forceAllowTouch: page.forceAllowTouch,
    isIdle: () => selectInterruptedTool(getState()) !== null,
    onStart: (press) => startPageTool(press, page),
    onLongPress: noLongPress ? undefined : (event, at) => latest.current?.requestContextMenu(event, at),
  })
  const { interaction, glyph } = usePageInteraction(surface, { ...page, ...state, tool })
  latest.current = interaction
  const used: PageTool = { page, tool, viewport, surface, interaction, glyph }

  useClipboard(used)
  const isCurrentPage = () => viewport?.getCurrentItem() === page.viewportIndex
  useStream(escapes$, () => {
    if (!isCurrentPage() || surface.dragAndDropInProgress !== false) return
    stepBack(interaction.transform, { leaveEscape, onEscape })
  })
  useCommandKeys(PAGE_MARKUP_KEYS, () =>
    isCurrentPage() && page.canSelect !== false ? { pageKey: page.pageId, canEdit: page.canMarkup } : null,
  )
  useDocumentEvent('contextmenu', (event) => {
    if (!isAskedByKey(event) || !isForCanvas()) return
    const hasSelection = interaction.state.markups.selectedAnnotations.length > 0
    if (!hasSelection) {
      if (hasAnySelection(getState())) return
      // The page with the selected words may be far away: then the one in view answers.
      const hasWords = Boolean(getTextSelect(getState())?.[page.pageId.pageId])
      if (!hasWords && (event.defaultPrevented || !isCurrentPage())) return
    }
    event.preventDefault()
    interaction.requestContextMenuByKey()
  })
  return used
}

export interface BaseProps extends GripperOptions {
  readonly tool: PageTool
  /** Shows the tool's picture beside the pointer also while it drags. */
  readonly withStickyIcon?: boolean | undefined
  readonly noCustomCursor?: boolean | string | undefined
  /** Shows no picture of the tool beside the pointer. */
  readonly noIcon?: boolean | undefined
  /** Another tool whose picture stands there for the moment */
  readonly iconOf?: CatalogueToolId | undefined
  /** What the tool draws takes the cursor's place. */
  readonly noCursorWhileDragging?: boolean | undefined
  readonly children?: ReactNode
  /** Drawn over the selection */
  readonly endChildren?: ReactNode
}

/** Where the file that hangs over the page will land */
function DropFrame({ dimensions }: { readonly dimensions: PageDimensions }) {
  const width = 4 / useViewportScale()
  const corners = rectCorners(makeRect(0, 0, dimensions.width, dimensions.height))
  const path = pointsToPath(
    corners.map((corner) => transformPoint(corner, dimensions.inverseMatrix)),
    true,
  )
  return <path d={pathToString(path)} fill="none" stroke="#5AE284" strokeWidth={width} pointerEvents="none" />
}

/** The layer of a page on which a tool works */
export function Base({
  tool: used,
  withStickyIcon,
  noCustomCursor,
  noIcon,
  iconOf,
  noCursorWhileDragging,
  ...layers
}: BaseProps) {
  const { page, tool, viewport, surface, interaction, glyph } = used
  const isDropping = useFileDrop({
    pageKey: page.pageId,
    pageIndex: page.pageIndex,
    canMarkup: page.canMarkup,
    isCurrentPage: () => viewport?.getCurrentItem() === page.viewportIndex,
    mapMouse: (event) => surface.mapMouse(event),
  })
  const { icon } = useMemo(
    () => renderToolCursorIcon(iconOf ? TOOL_CATALOGUE[iconOf] : tool, getState(), {}),
    [tool, iconOf],
  )
  return (
    <>
      <Playground
        surface={surface}
        dimensions={page.dimensions}
        pageIndex={page.pageIndex}
        icon={noIcon ? undefined : icon}
        glyph={glyph}
        withStickyIcon={withStickyIcon}
        noCustomCursor={noCustomCursor}
        noCursorWhileDragging={noCursorWhileDragging}
        onContextMenu={interaction.onContextMenu}
      >
        <InteractionLayers interaction={interaction} {...layers} />
        {isDropping && <DropFrame dimensions={page.dimensions} />}
      </Playground>
      <TextEditor interaction={interaction} viewportIndex={page.viewportIndex} />
    </>
  )
}
