import { useCallback } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { useBackButtonHandler } from '@/ui/kit/back-button'
import { translate } from '@/ui/messages/lookup'
import { EmptyState } from '../panels/empty-state'
import { HitList, searchResultsHeight } from './hit-list'
import { SearchHeader } from './search-header'
import { type Search, useSearch } from './use-search'

function NoHits({ search: { isInProgress, isInVain, stored } }: { readonly search: Search }) {
  const state = stored ? (isInProgress ? 'inProgress' : 'noMatch') : 'emptyState'
  const isScan = isInVain && state === 'noMatch'
  return (
    <EmptyState.Root>
      <EmptyState.Icon icon={ICON_DEFINITIONS.search} className={isInProgress ? 'animate-pulse' : ''} />
      <EmptyState.Title>
        {isScan ? 'This document\nhas no text' : translate(`canvas.search.${state}.title`)}
      </EmptyState.Title>
      <EmptyState.Description>
        {isScan
          ? 'Its pages are pictures, as those of scans:\ntheir words can’t be found'
          : translate(`canvas.search.${state}.description`)}
      </EmptyState.Description>
    </EmptyState.Root>
  )
}

interface SearchPanelProps {
  readonly documentKey: DocumentKey
}

/** Finds words in the open document, page by page. */
export function SearchPanel({ documentKey }: SearchPanelProps) {
  const search = useSearch()
  const { hits } = search
  return (
    <div className="flex size-full min-h-0 flex-col">
      <SearchHeader search={search} />
      {hits.count > 0 ? <HitList {...search} documentKey={documentKey} /> : <NoHits search={search} />}
    </div>
  )
}

/** The bars of the search, and its hits with all the room that they can take: then a hit stays seen when more are found. */
const drawerHeight = () => 84 + window.innerHeight / 4

/** Pages can be moved out from behind the drawer. */
function useCoverPages() {
  const viewport = useViewport()
  return useCallback(
    (drawer: HTMLElement | null) => {
      if (!drawer || !viewport) return
      const observer = new ResizeObserver(() =>
        viewport.setCovered({ top: Math.max(0, drawerHeight() - viewport.getPadding().top) }),
      )
      observer.observe(drawer)
      return () => {
        observer.disconnect()
        viewport.setCovered({ top: 0 })
      }
    },
    [viewport],
  )
}

/** The same on a phone: over the upper part of the pages */
export function SearchDrawer({ documentKey }: SearchPanelProps) {
  const search = useSearch()
  useBackButtonHandler(search.close)
  const { count, perPage } = search.hits
  return (
    <div ref={useCoverPages()} data-search-drawer className="flex flex-col bg-back-100 text-fore-100 shadow-md">
      <SearchHeader search={search} isMobile />
      {count > 0 && (
        <div className="max-h-[25dvh]" style={{ height: searchResultsHeight(count, perPage.length) }}>
          <HitList {...search} documentKey={documentKey} />
        </div>
      )}
    </div>
  )
}
