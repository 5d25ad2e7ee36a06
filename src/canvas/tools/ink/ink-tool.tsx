import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import { type Polygons, polygonsToPath } from '@/core/geometry/polygons'
import { useLatestRef } from '@/core/hooks/values'
import { useGraphics } from '../../graphics/graphics'
import { useClickSelect } from '../../interaction/gestures/use-page-interaction'
import { strokeAsFill } from '../../interaction/new-annotations'
import type { DragOptions } from '../../viewport/pointer-surface/gestures'
import { useDragAndDrop } from '../../viewport/pointer-surface/playground'
import { Creation, type MarkupCreation, useCreation } from '../creation'
import { type PageTool, type PageToolProps, usePageTool } from '../tool-base'
import { inkSheets } from './ink-sheet'
import { beginLiveStroke, type InkHost } from './live-ink'
import { warmUpInkServices } from './outline-worker-client'

type InkOptions = Partial<InkHost> & Pick<InkHost, 'onInkEnd'>

const LEFT_BUTTON = 0
/** Every touch of the pen leaves ink. */
export const INK_DRAG: DragOptions = { minDeltaTime: -1 }
/** Less is a click, which selects the tape that lies there. */
const TAPE_DRAG: DragOptions = { minDelta: 4 }

interface InkPage extends Pick<PageTool, 'tool' | 'viewport'> {
  readonly page: Pick<PageToolProps, 'dimensions' | 'getScale'>
}

/** What a stroke of ink on the tool's page needs; the outline worker starts with the tool. */
export function useInkHost(used: InkPage, options: InkOptions): { readonly current: InkHost } {
  const graphics = useGraphics()
  const { page, tool, viewport } = used
  const { dimensions, getScale } = page
  const host = useLatestRef<InkHost>({
    tool,
    dimensions,
    viewport,
    getScale,
    getPage: () => graphics?.getNode(),
    ...options,
  })
  useEffect(inkSheets.keep, [])
  useEffect(warmUpInkServices, [])
  return host
}

/** Draws on the page with ink. What becomes of it, the tool decides. */
function useLiveInk(used: PageTool, options: InkOptions): void {
  const host = useInkHost(used, options)
  const { surface, interaction } = used
  useDragAndDrop(
    surface,
    ({ event }) => {
      if (!(event instanceof PointerEvent) || event.button !== LEFT_BUTTON) return undefined
      if (interaction.state.markups.selection.length > 0) interaction.clearSelection()
      return beginLiveStroke(surface, event, host.current)
    },
    options.inkType === 'tape' ? TAPE_DRAG : INK_DRAG,
  )
}

function createInkAnnotation({ tool }: PageTool, creation: MarkupCreation, outline: Polygons): Promise<unknown> {
  const path = polygonsToPath(outline, undefined, true)
  const annotation = creation.createAnnotation(path, strokeAsFill(tool))
  // It is on the page before the drawing is taken away: nothing flickers.
  return flushSync(() => creation.saveCreation(annotation, { noSelect: true }))
}

/** Pen, highlighter and tape */
export function InkTool({ inkType, ...page }: PageToolProps & Pick<InkHost, 'inkType'>) {
  const used = usePageTool(page, { noLongPress: true })
  const creation = useCreation(used)
  useLiveInk(used, { inkType, onInkEnd: (outline) => createInkAnnotation(used, creation, outline) })
  return (
    <Creation tool={used} withStickyIcon>
      {inkType === 'tape' && <SelectByClick tool={used} />}
    </Creation>
  )
}

function SelectByClick({ tool }: { readonly tool: PageTool }) {
  useClickSelect(tool.interaction)
  return null
}
