import { UnexpectedError } from '@/core/errors'
import { type Degrees, degreesToRadians, normalizeQuarterTurns } from '@/core/geometry/angles'
import {
  composeMatrices,
  type Matrix2D,
  rotateVectorQuarterTurns,
  rotationMatrix,
  translationMatrix,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { checkedOr, orNull } from '@/core/store/stored-values'
import { hasFields, isListOf, isText } from '@/core/values/checks'
import {
  type BookDocumentKey,
  type DocumentKey,
  isBookDocumentKey,
  withBookDocumentId,
} from '@/core/values/document-keys'
import { newUuid } from '@/core/values/ids'
import { isPlainObject } from '@/core/values/records'
import { setGridState } from '@/documents/store/viewer-state'

/** Another document, tinted and laid over the pages */
export interface OverlayLayer {
  readonly id: string
  /** In PDF points, upwards and to the right */
  readonly x: number
  readonly y: number
  readonly r: Degrees
  readonly s: number
  readonly annotations: boolean
  readonly documentKey: BookDocumentKey
  readonly index: number
  readonly color?: string | undefined
}

export interface CanvasOverlay {
  /** Of the document's own pages */
  readonly color: string
  readonly annotations: boolean
  readonly documentKey: BookDocumentKey
  readonly layers: readonly OverlayLayer[]
}

type OverlaidBook = readonly [bookId: string, revision: number, layerId?: string]

declare module '@/core/store/root-state' {
  interface RootState {
    canvasOverlay: CanvasOverlay | null
  }
  interface Intents {
    canvasOverlaySet: (overlay?: CanvasOverlay | null) => void
    canvasOverlayInitialize: (documentKey: DocumentKey, books: readonly OverlaidBook[]) => void
  }
  interface CentralActions {
    canvasOverlayInitialize: [overlay: CanvasOverlay]
  }
}

const isBook = (key: unknown) => isPlainObject(key) && isBookDocumentKey(key as unknown as DocumentKey)
const isOverlay = hasFields({
  color: isText,
  documentKey: isBook,
  layers: isListOf(hasFields({ documentKey: isBook })),
})
const loadOverlay = orNull(checkedOr<CanvasOverlay | null>(null, isOverlay))

registerStartValue('canvasOverlay', null, { persist: { load: loadOverlay }, reach: 'window' })

export const getCanvasOverlay = (state: RootState): CanvasOverlay | null => state.canvasOverlay

const OVERLAY_COLORS = ['#ff0000', '#0000ff', '#00ff00', '#ffff00', '#ff00ff', '#00ffff']
const DEFAULT_LAYER = { x: 0, y: 0, r: 0, s: 1, annotations: true }

/** Comes back when the same document is overlaid again. */
let lastOverlay: CanvasOverlay | null = null

function withColors(overlay: CanvasOverlay): CanvasOverlay {
  const used = [overlay.color, ...overlay.layers.map(({ color }) => color)]
  const free = OVERLAY_COLORS.filter((color) => !used.includes(color))
  return { ...overlay, layers: overlay.layers.map((layer) => ({ ...layer, color: layer.color ?? free.shift() })) }
}

function overlayFor(documentKey: BookDocumentKey, books: readonly OverlaidBook[]): CanvasOverlay {
  const shown = getCanvasOverlay(getState())
  const isKnown =
    lastOverlay?.documentKey.bookId === documentKey.bookId && lastOverlay.documentKey.rev === documentKey.rev
  const overlay =
    shown ?? ((isKnown && lastOverlay) || { color: '#ff0000', annotations: true, documentKey, layers: [] })
  const { projectId, kind } = documentKey
  const layers = books.map(([bookId, rev, layerId], index): OverlayLayer => {
    const known = shown ? shown.layers.find(({ id }) => id === layerId) : overlay.layers[index]
    const book = withBookDocumentId({ projectId, kind, bookId, rev })
    return { id: layerId ?? newUuid(), ...DEFAULT_LAYER, ...known, documentKey: book, index }
  })
  return withColors({ ...overlay, layers })
}

function setOverlay(overlay: CanvasOverlay | null = null): void {
  const shown = getCanvasOverlay(getState())
  if (!overlay && shown) lastOverlay = shown
  dispatch('canvasOverlaySet', overlay)
}

function initializeOverlay(documentKey: DocumentKey, books: readonly OverlaidBook[]): void {
  try {
    if (!isBookDocumentKey(documentKey)) throw new UnexpectedError('Only server documents can be overlaid')
    if (books.length > 0) dispatch('canvasOverlayInitialize', overlayFor(documentKey, books))
    else setOverlay()
  } catch (error) {
    console.error('Invalid overlay books', books, error)
    setOverlay()
  }
}

const withOverlay = (state: RootState, canvasOverlay: CanvasOverlay | null = null): RootState => ({
  ...state,
  canvasOverlay,
})

export const canvasOverlaySet = intentRegistry.pair('canvasOverlaySet', setOverlay, withOverlay)
// A grid would be drawn over every layer.
export const canvasOverlayInitialize = intentRegistry.pair(
  'canvasOverlayInitialize',
  initializeOverlay,
  (state, overlay) => withOverlay(setGridState(null)(state), overlay),
)

/** From a page of a layer, in points as it is displayed, to the page that it lies on */
export function overlayLayerMatrix(
  { x, y, r, s }: Pick<OverlayLayer, 'x' | 'y' | 'r' | 's'>,
  { width, height }: { readonly width: number; readonly height: number },
  hostHeight: number,
): Matrix2D {
  const turns = normalizeQuarterTurns(Math.trunc(r / 90))
  const corner = { x: turns === 1 || turns === 2 ? width : 0, y: turns < 2 ? height : 0 }
  const offset = rotateVectorQuarterTurns(normalizeQuarterTurns(-turns), x, -y)
  const middle = { x: width / 2, y: height / 2 }
  const across = turns % 2 === 0 ? 0 : (height - width) / 2
  return composeMatrices(
    uniformScaleMatrix(s, corner),
    translationMatrix(offset.x, offset.y),
    rotationMatrix(degreesToRadians(r), middle),
    translationMatrix(across, across + hostHeight - height),
  )
}
