import { useEffect, useLayoutEffect, useRef } from 'react'
import { UnexpectedError } from '@/core/errors'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { getHistory, replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { useStoreSelector } from '@/core/store/access'
import {
  type DocumentKey,
  documentKeyString,
  isMultiBookDocumentKey,
  isMultiBookPartKey,
  pageKeyOf,
} from '@/core/values/document-keys'
import { findDestinationPage, type PageDestination, parsePageHash } from '@/documents/store/page-links'
import { getActiveTab } from '@/documents/store/tabs'
import { setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { isDataOffloaded } from '@/documents/worker/open-documents'
import { goToPageDestination } from '../viewport/go-to-destination'
import type { ViewerScene } from '../viewport/scene'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { useViewportEventDone } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { parsePageNumberHash, useHashState } from './location-hash'
import { findPlace, indexOfPlace, rememberPlace, returnToPlace } from './remembered-place'

/** Long enough that scrolling doesn't fill the address with every page on the way */
const WRITE_DELAY_MS = 300

interface PageHashOptions {
  readonly documentKey: DocumentKey
  readonly viewer: DocumentViewerInstance
  readonly viewport: ViewportInstance
  readonly scene: ViewerScene
}

/** Links lead to a page or an area; anything else is a page's number, or nothing that says where to begin. */
const readDestination = (hash: string): PageDestination =>
  parsePageHash(hash) ?? { type: 'page', pageNumber: parsePageNumberHash(hash) ?? 1 }

/** In a combined view the wanted page gets the focus, too. */
function focusPart(destination: PageDestination, documentKey: DocumentKey): void {
  const page = isMultiBookDocumentKey(documentKey) && findDestinationPage(destination, documentKey)
  if (!page) return
  const pageKey = pageKeyOf(documentKey, page)
  if (!isMultiBookPartKey(pageKey)) {
    throw new UnexpectedError('Page key not from multi book document found in multi-book document')
  }
  setFocusedDocumentPageKey(pageKey)
}

/** The address names the page before the reader, so that a link or a reload leads there again. */
export function usePageHashSync({ documentKey, viewer, viewport, scene }: PageHashOptions): void {
  const { documentId } = documentKey
  const isOffloaded = useStoreSelector(isDataOffloaded(documentKey))
  // The document before may still count as the one that is shown, and its pages are fitted in another way.
  const hasOwnView = useStoreSelector((state) => (getActiveTab(state)?.documentId ?? documentId) === documentId)
  const isEnabled = scene.items.length > 0 && !isOffloaded && hasOwnView
  const [hash, setHash] = useHashState(replaceLocation)
  const pageParameter = useSearchParam('page')
  const keyText = documentKeyString(documentKey)
  /** The document that was brought to the page of its address */
  const applied = useRef<string>(undefined)
  /** What was gone to, or written */
  const known = useRef<string>(undefined)
  const latestKey = useLatestRef(documentKey)

  // Before anything is painted, so that the first page doesn't flash up on the way to another one.
  useLayoutEffect(() => {
    if (!isEnabled) return
    const isFirst = applied.current !== keyText
    const duration = isFirst ? 0 : 200
    if (!isFirst && hash === known.current) return
    const go = () => {
      applied.current = keyText
      known.current = hash
      const destination = readDestination(hash)
      focusPart(destination, latestKey.current)
      // Who only comes back to a page sees it as large as all others.
      const isNumber = destination.type === 'page' && destination.pageNumber
      const place = isNumber && findPlace(latestKey.current.documentId)
      const page = isNumber && findDestinationPage(destination, latestKey.current)
      if (place) viewer.go(indexOfPlace(place), { duration: 0, onDone: () => returnToPlace(place, viewport) })
      else if (page) viewer.go(page.index, { duration })
      else goToPageDestination(destination, latestKey.current, viewer, duration)
    }
    if (viewport.getScene() === scene) {
      go()
      return
    }
    // The viewport is about to show these pages, from their beginning or where it stood with some of them.
    const stop = viewport.onSceneChangeEvent(() => {
      if (!viewport.isReady || viewport.getScene() !== scene) return
      stop()
      go()
    })
    return stop
  }, [isEnabled, keyText, hash, latestKey, scene, viewer, viewport])

  useEffect(() => {
    if (!isEnabled || !pageParameter) return
    const pageNumber = Number(pageParameter)
    if (Number.isInteger(pageNumber)) viewer.go(pageNumber - 1, { duration: 0 })
    replaceLocation(withSearchParams({ page: null }))
  }, [isEnabled, pageParameter, viewer])

  const note = useStableCallback(() => {
    if (applied.current !== keyText) return
    const next = `#${viewer.getCurrentPage() + 1}`
    known.current = next
    if (getHistory().location.hash !== next) setHash(next)
    rememberPlace(documentId, viewer, viewport)
  })
  useViewportEventDone(viewport, 'onTransform', note, WRITE_DELAY_MS)
  // Nothing moves where pages are shown one by one, nor for those who came by a link and only read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has a scene of its own then.
  useEffect(() => {
    if (!isEnabled) return
    const timer = setTimeout(note, WRITE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [note, scene, keyText, isEnabled])
}
