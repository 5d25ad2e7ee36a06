import { invertMatrix, transformPoint } from '@/core/geometry/matrices'
import { makePoint, offsetPoint, type Point } from '@/core/geometry/points'
import { getKeptForReload, keepForReload } from '@/core/storage/kept-for-reload'
import { getState } from '@/core/store/access'
import { getPageById } from '@/documents/store/pages-slice'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { BY_ITSELF } from '../viewport/viewport-motion'
import { parsePageNumberHash } from './location-hash'

/** What lies below the middle of the upper edge: lines stay there also when the phone was turned meanwhile. */
interface Place {
  readonly documentId: string
  /** Its number, as in the address */
  readonly page: number
  /** Others may add or delete pages in front of it meanwhile. */
  readonly pageId?: string
  /** From the page's upper left corner, in scene units */
  readonly offset: Point
  readonly scale: number
}

const isPlace = (value: unknown): value is Place =>
  typeof value === 'object' && value !== null && 'offset' in value && 'scale' in value

const PLACES = 'documentPlaces'

/** Where this window has left each document, by its id: whoever goes to another one and back goes on there. */
const places = new Map<string, unknown>(Object.entries(getKeptForReload(PLACES) ?? {}))
keepForReload(PLACES, () => Object.fromEntries(places))

/**
 * The address names the page only. The exact place is kept beside it, in the browser's own history, for a reload and for
 * the way back. The router needn't know: no screen depends on it, and all would be drawn again.
 */
export function rememberPlace(documentId: string, viewer: DocumentViewerInstance, viewport: ViewportInstance): void {
  const item = viewport.getSceneItemLayout(viewport.getCurrentItem())
  if (!item) return
  const edge = makePoint(viewport.center().x, 0)
  const { x, y } = transformPoint(edge, invertMatrix(viewport.getTransformation()))
  const offset = { x: x - item.left, y: y - item.top }
  const page = viewer.getCurrentPage() + 1
  const place: Place = { documentId, page, pageId: item.key, offset, scale: viewport.getTargetScale() }
  places.set(documentId, place)
  window.history.replaceState({ ...window.history.state, place }, '')
}

/** Where the reader was on the page of the address, if that was left and is come back to; or in the document, if it names none */
export function findPlace(documentId: string): Place | undefined {
  const { hash } = window.location
  const place: unknown = hash ? window.history.state?.place : places.get(documentId)
  if (!isPlace(place) || place.documentId !== documentId) return undefined
  return !hash || place.page === parsePageNumberHash(hash) ? place : undefined
}

/** Of the page, as the document is now */
export const indexOfPlace = ({ pageId = '', page }: Place): number => getPageById(pageId)(getState())?.index ?? page - 1

/** Call it once the page is in view. */
export function returnToPlace(place: Place, viewport: ViewportInstance): void {
  const index = viewport.getCurrentItem()
  const item = viewport.getSceneItemLayout(index)
  if (!item) return
  viewport.goToPointAtScale(offsetPoint(place.offset, item.left, item.top), place.scale, {
    ...BY_ITSELF,
    duration: 0,
    origin: { x: viewport.center().x / viewport.getDimensions().width, y: 0 },
  })
  // The page beside it may be as near to the middle.
  viewport.setCurrentItem(index)
}
