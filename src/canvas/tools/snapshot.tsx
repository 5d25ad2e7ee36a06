import { useEffect, useMemo, useRef, useState } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import { type Path, pathBounds } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { type EdgeRect, rectCenter, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { useWindowEvent } from '@/core/hooks/effects'
import { useIsLater } from '@/core/hooks/timers'
import { useLatestRef } from '@/core/hooks/values'
import { Listeners } from '@/core/messaging/listeners'
import { copySnapshot } from '../interaction/clipboard/snapshots'
import { CLIPBOARD_COMMANDS } from '../interaction/context-menu/markup-commands'
import { fromCanvasShortcut } from '../interaction/gestures/canvas-keys'
import { PageInteraction } from '../interaction/gestures/page-interaction'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { SelectionBox } from '../interaction/selection-box'
import { useSelectionTransform } from '../interaction/selection-transform'
import { SvgLoading } from '../pages/pdf-page/svg-loading'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import type { DragGesture } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop, useStream } from '../viewport/pointer-surface/playground'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { Creation, MIN_DRAG, useCreation } from './creation'
import { rectanglePath } from './rectangle'
import { type PageTool, type PageToolProps, usePageTool } from './tool-base'

const COLOR = '#f5c81c'
const BOX_STYLE = { type: 'rectangle', fill: COLOR, fillOpacity: 0.1, strokeWidth: 0 } as const
/** While it is dragged, the box has a line of one pixel around it. */
const outlineStyle = (viewport: ViewportInstance | null) =>
  ({ ...BOX_STYLE, stroke: COLOR, strokeOpacity: 1, strokeWidth: 1 / (viewport?.getScale() || 1) }) as const

const wholePoint = ({ x, y }: PagePoint): PagePoint => ({ x: Math.round(x), y: Math.round(y) })
/** In whole points: the markup is then exactly as large as what was cut out. */
const boxPath = (a: PagePoint, b: PagePoint): Path => rectanglePath(wholePoint(a), wholePoint(b))

const deletes$ = fromCanvasShortcut(...CLIPBOARD_COMMANDS.remove.shortcuts)
/** Told when a region is dragged out on any page: there is one box at most. */
const newBoxes = new Listeners()

const LOADING_SIZE = 28
/** Milliseconds */
const LOADING_DELAY = 100

function SnapshotLoading({ box }: { readonly box: EdgeRect }) {
  const { x, y } = rectCenter(box)
  if (!useIsLater(LOADING_DELAY)) return null
  return (
    <g data-snapshot-loading transform={`translate(${x - LOADING_SIZE / 2} ${y - LOADING_SIZE / 2})`}>
      <SvgLoading size={LOADING_SIZE} maxSize={Math.max(rectWidth(box), rectHeight(box)) / 2} stroke="#3b4048" />
    </g>
  )
}

interface SnapshotBoxProps {
  readonly tool: PageTool
  readonly box: AnnotationRecord
  readonly isLoading: boolean
  readonly onChange: (box: AnnotationRecord) => void
}

/** What was cut out last. It can be moved and resized like a markup, but isn't one of the page. */
function SnapshotBox({ tool, box, isLoading, onChange }: SnapshotBoxProps) {
  const { state } = tool.interaction
  const own = useMemo(
    () => ({
      selection: [box.id],
      selectedAnnotations: [box],
      changedSelectedAnnotations: [box],
      isLockedSelection: false,
      canEdit: true,
    }),
    [box],
  )
  const markups = { ...state.markups, ...own }
  const transform = useSelectionTransform({
    ...state.snapping,
    ...markups,
    replaceAnnotations: async (changes) => {
      for (const { after } of changes) if (after) onChange(after)
    },
  })
  const latest = useLatestRef({ ...state, markups, editedTextId: null })
  const [interaction] = useState(() => new PageInteraction(tool.surface, transform, latest))
  const { layer } = transform.preview
  const [shown = box] = layer?.annotations ?? []
  const bounds = getAnnotationGeometry(box).boundingBox()
  return (
    <SelectionBox interaction={interaction} withoutRotation withoutVertices>
      <g pointerEvents="none">
        {layer ? (
          <AnnotationRenderer annotation={{ ...shown, ...outlineStyle(tool.viewport) }} transform={layer.matrix} />
        ) : (
          <AnnotationRenderer annotation={box} />
        )}
        {isLoading && !layer && bounds && <SnapshotLoading box={bounds} />}
      </g>
    </SelectionBox>
  )
}

/** Copies a region of the page, as it is seen, to be pasted anywhere. */
export function SnapshotTool(page: PageToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)
  const [box, setBox] = useState<AnnotationRecord | null>(null)
  const [isLoading, setIsLoading] = useState(false)
  const latestTake = useRef(0)
  const removeBox = () => setBox(null)

  const take = async (path: Path) => {
    const { document, pageId: pageKey, pageIndex, dimensions } = page
    setBox(creation.createAnnotation(path, BOX_STYLE))
    if (!document) return
    const { createAnnotation } = creation
    const { markups } = used.interaction.state
    const number = ++latestTake.current
    setIsLoading(true)
    await copySnapshot({ pageKey, pageIndex, document, dimensions, markups, createAnnotation, box: pathBounds(path) })
    if (number === latestTake.current) setIsLoading(false)
  }

  const begin = (start: PlaygroundGestureEvent): DragGesture => {
    let path: Path | null = null
    newBoxes.trigger()
    return {
      move(at) {
        path = boxPath(start, at)
        creation.setCreation(creation.createAnnotation(path, outlineStyle(used.viewport)))
      },
      commit() {
        creation.setCreation(null)
        if (path) void take(path)
      },
      cancel: () => creation.setCreation(null),
    }
  }
  useClickSelect(used.interaction)
  useDragAndDrop(used.surface, begin, { minDelta: MIN_DRAG })
  useEffect(() => newBoxes.add(() => setBox(null)), [])
  useStream(deletes$, removeBox)
  useWindowEvent('canvasAnnotationPaste', removeBox)

  const onChange = (changed: AnnotationRecord) => {
    const bounds = getAnnotationGeometry(changed).boundingBox()
    if (!bounds) return
    const { left, top, right, bottom } = bounds
    void take(boxPath({ x: left, y: top }, { x: right, y: bottom }))
  }
  return <Creation tool={used} endChildren={box && <SnapshotBox tool={used} {...{ box, isLoading, onChange }} />} />
}
