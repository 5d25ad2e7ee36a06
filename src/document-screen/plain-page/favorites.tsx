import { Suspense } from 'react'
import { selectShowFavoriteToolbar } from '@/canvas/toolbox/toolbar-visibility'
import { lazyPart } from '@/core/async/load-part'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'

const FavoritesBar = lazyPart(async () => (await import('../toolbars/toolbar-dock/favorites-bar')).FavoritesBar)

interface FavoritesProps {
  readonly documentKey: DocumentKey
  readonly top: number
}

/** The user's own tools beside the pages, once there are some */
export function Favorites({ documentKey, top }: FavoritesProps) {
  const isShown = useStoreSelector(selectShowFavoriteToolbar)
  return (
    isShown && (
      <div className="dark pointer-events-none absolute inset-x-0 bottom-0 z-10" style={{ top }}>
        <Suspense>
          <FavoritesBar documentKey={documentKey} />
        </Suspense>
      </div>
    )
  )
}
