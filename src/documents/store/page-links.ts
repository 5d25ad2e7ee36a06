import { trackEvent } from '@/account/usage-events'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import type { HyperlinkType } from '@/annotations/vocabulary'
import { UnexpectedError } from '@/core/errors'
import type { Sides } from '@/core/geometry/rectangles'
import { getHistory, pushLocation, replaceLocation } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { type DocumentKey, isBookDocumentKey } from '@/core/values/document-keys'
import { roundTo } from '@/core/values/numbers'
import type { LinkTarget, ReadLinkTarget } from '@/pdf-worker/contract'
import { messageError } from '@/ui/toasts/toasts-slice'
import type { PageRecord } from './page-records'
import { getPageAtIndex, getPageById } from './pages-slice'

interface PagePlace {
  readonly pageId?: string
  /** From 1; older links have it in place of the id. */
  readonly pageNumber?: number
}

/** Where a link leads. Areas are measured in PDF points. */
export type PageDestination =
  ({ readonly type: 'page' } & PagePlace) | ({ readonly type: 'area' } & PagePlace & Readonly<Sides>)

export type HyperlinkDestination =
  | PageDestination
  | { readonly type: 'website'; readonly location: string }
  /** A place of this application. */
  | { readonly type: 'document' | 'drawing'; readonly path: string; readonly pageNumber?: number }

// ---- pages in the address ----

const PAGE_PATTERN = /^#(page|pageId)-([\w/-]+)$/
const NUMBER = String.raw`(-?\d+(?:\.\d+)?)`
const AREA_PATTERN = new RegExp(`^#(page|pageId)-([\\w/-]+)-area-${NUMBER}-${NUMBER}-${NUMBER}-${NUMBER}$`)

function parsePlace(kind: string | undefined, value = ''): PagePlace | null {
  if (kind === 'pageId') return { pageId: value }
  const pageNumber = Number.parseInt(value, 10)
  return Number.isNaN(pageNumber) ? null : { pageNumber }
}

/** Reads "#pageId-3f2a" and "#pageId-3f2a-area-10-20-30-40". */
export function parsePageHash(hash: string): PageDestination | null {
  const [, areaKind, areaPage, ...edges] = AREA_PATTERN.exec(hash) ?? []
  const areaPlace = parsePlace(areaKind, areaPage)
  if (areaPlace) {
    const [left = 0, top = 0, right = 0, bottom = 0] = edges.map(Number)
    return { type: 'area', ...areaPlace, left, top, right, bottom }
  }
  const [, kind, page] = PAGE_PATTERN.exec(hash) ?? []
  const place = parsePlace(kind, page)
  return place && { type: 'page', ...place }
}

function pageIdHash({ pageId }: PagePlace): string {
  if (!pageId) throw new UnexpectedError('No pageId provided')
  return `#pageId-${pageId}`
}

export function toPageHash(destination: PageDestination): string {
  if (destination.type === 'page') return pageIdHash(destination)
  const { left, top, right, bottom } = destination
  const edges = [left, top, right, bottom].map((edge) => roundTo(edge, 10))
  return [pageIdHash(destination), 'area', ...edges].join('-')
}

export const findDestinationPage = (
  { pageId, pageNumber }: PagePlace,
  { documentId }: Pick<DocumentKey, 'documentId'>,
): PageRecord | null =>
  getPageById(pageId ?? '')(getState()) ?? (pageNumber ? getPageAtIndex(documentId, pageNumber - 1)(getState()) : null)

// ---- websites ----

const OPENABLE_PROTOCOLS = ['http:', 'https:', 'mailto:', 'tel:']

const PROTOCOL_PATTERN = /^\s*[a-z][a-z\d+.-]*:/i
/** "example.com:8080" looks like an address of the kind "example.com:". */
const HOST_WITH_PORT_PATTERN = /^(?!tel:)[\w.-]+:\d+(?:[/?#]|$)/i

/** "ada@example.com" would be a website with a user's name. */
const MAILBOX_PATTERN = /^[^\s:/?#@]+@[^\s:/?#@]+$/

const parseUrl = (text: string): URL | undefined => (URL.canParse(text) ? new URL(text) : undefined)

/** The address that a text means, if a link may lead there: files and other people write links, too. */
export function parseWebAddress(text: string): string | undefined {
  const isComplete = PROTOCOL_PATTERN.test(text) && !HOST_WITH_PORT_PATTERN.test(text)
  const start = MAILBOX_PATTERN.test(text) ? 'mailto:' : 'http://'
  const url = parseUrl(isComplete ? text : start + text)
  return url && OPENABLE_PROTOCOLS.includes(url.protocol) ? url.href : undefined
}

const normalizeUrl = (text: string | null | undefined): string => (text && parseWebAddress(text)) || text || ''

// ---- links of markups ----

/** The address behind the application's origin, if that is where the text leads. */
function parseOwnAddress(text: string): URL | undefined {
  const url = parseUrl(text)
  return url && url.origin === globalThis.location?.origin ? url : undefined
}

export function parseHyperlinkUrl(url: string): HyperlinkDestination {
  const own = parseOwnAddress(url)
  if (own) {
    const page = own.searchParams.get('page')
    const pageNumber = page === null ? 0 : Number.parseInt(page, 10) || 1
    return { type: 'document', path: own.pathname + own.search + own.hash, pageNumber }
  }
  return parsePageHash(url) ?? { type: 'website', location: normalizeUrl(url) }
}

/** Where a PDF file can lead. Other programs open the application's own addresses as websites. */
export const parseLinkUriData =
  (getPageIndex: (pageId: string) => number) =>
  (uri: string): LinkTarget | undefined => {
    const destination = parseHyperlinkUrl(uri)
    if (destination.type === 'page' || destination.type === 'area') {
      const { pageId, pageNumber = 1, ...rest } = destination
      return { ...rest, pageIndex: pageId ? getPageIndex(pageId) : pageNumber - 1 }
    }
    const location = parseWebAddress(uri)
    return location ? { type: 'website', location } : undefined
  }

function openWebsite(location: string): boolean {
  // Tested here and not only where links are made: this one may come from anywhere.
  const address = parseWebAddress(location)
  if (!address) {
    messageError(`"${location}" can't be opened. Links may lead to websites, e-mail addresses and phone numbers.`)
    return false
  }
  window.open(address, '_blank', 'noopener,noreferrer')
  return true
}

/** Follows a link; tells whether there was somewhere to go. */
export function openHyperlinkDestination(
  destination: HyperlinkDestination | null | undefined,
  documentKey: DocumentKey,
): boolean {
  if (destination) trackEvent('QuilloryPDF.HyperlinkClick')
  switch (destination?.type) {
    case undefined:
      return false
    case 'website':
      return openWebsite(destination.location)
    case 'document':
    case 'drawing':
      pushLocation(destination.path)
      return true
    case 'page':
    case 'area': {
      const page = findDestinationPage(destination, documentKey)
      if (!page) return false
      const { pathname, search } = getHistory().location
      replaceLocation({ pathname, search, hash: toPageHash({ ...destination, pageId: page.id }) })
      return true
    }
    default:
      new UnexpectedError('Unknown hyperlink type').withData({ destination }).captureInSentry()
      return false
  }
}

export interface HyperlinkInput {
  readonly type: HyperlinkType | 'area'
  readonly url?: string
  readonly area?: Readonly<Sides> | null
  /** The markup whose place is meant. */
  readonly annotation?: AnnotationRecord
  readonly pageId?: string
  readonly pageNumber?: number
  readonly documentId?: string
  readonly drawingId?: string
  readonly documentKey?: DocumentKey
}

function ownAddress(id: string | undefined, missing: string, documentKey: DocumentKey | undefined): string {
  if (!id) throw new UnexpectedError(missing)
  if (!documentKey || !isBookDocumentKey(documentKey)) throw new UnexpectedError('No project id')
  return location.origin
}

/** The link as a markup keeps it; nothing for an area that nobody has chosen. */
export function buildHyperlinkUri(input: HyperlinkInput): string | undefined {
  const { type, url, annotation, pageNumber, documentKey, pageId = annotation?.pageId } = input
  switch (type) {
    case 'website':
      return normalizeUrl(url)
    case 'drawing':
      return ownAddress(input.drawingId, 'No drawing id', documentKey)
    case 'document':
      return ownAddress(input.documentId, 'No document id', documentKey)
    case 'page':
      return toPageHash({ type, pageId, pageNumber })
    default: {
      const geometry = annotation && getAnnotationGeometry(annotation)
      const area = geometry ? (geometry.flushBoundingBox?.() ?? geometry.boundingBox()) : input.area
      if (!area) return undefined
      const { left, top, right, bottom } = area
      return toPageHash({ type: 'area', pageId, left, top, right, bottom })
    }
  }
}

/** The link of a markup that was read from a file, in the words of the application. */
export function resolveHyperlinkUriData<Item extends { readonly uriData?: ReadLinkTarget }>(
  documentId: string,
  { uriData, ...item }: Item,
): Omit<Item, 'uriData'> & { readonly uri?: string } {
  if (!uriData) return item
  if (uriData.type === 'website') return { ...item, uri: normalizeUrl(uriData.url) }
  const pageId = getPageAtIndex(documentId, uriData.pageNumber - 1)(getState())?.id
  // Files may lead to pages that they don't have.
  if (!pageId) return item
  const { type, area } = uriData
  return { ...item, uri: buildHyperlinkUri({ type: area ? type : 'page', area, pageId }) }
}
