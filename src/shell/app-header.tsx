import { Suspense } from 'react'
import { selectIsCanvasHeaderCollapsed } from '@/canvas/toolbox/collapsed-header'
import { lazyPart } from '@/core/async/load-part'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { HeaderPlace } from '@/sharing/header/header'
import { cx } from '@/ui/style/class-names'

export const Header = lazyPart(async () => (await import('@/sharing/header/header')).Header)
const CollapseButton = lazyPart(async () => (await import('@/sharing/header/collapse-button')).CollapseButton, Infinity)

interface AppHeaderProps {
  readonly place: HeaderPlace
  readonly documentId: string | undefined
}

/** One header over all screens, so that its tabs stay as they are while the screens change. Phones have none. */
export function AppHeader({ place, documentId }: AppHeaderProps) {
  const isCollapsed = useStoreSelector(selectIsCanvasHeaderCollapsed) && place === 'document'
  if (!useBreakpoint('lg')) return null
  return (
    <>
      <div
        inert={isCollapsed}
        className={cx(
          'z-20 h-[40px] w-full shrink-0 bg-[#212730] transition-transform duration-200',
          // The document has the whole window, and leaves room where it needs to.
          place === 'document' && 'absolute inset-x-0 top-0',
          isCollapsed && '-translate-y-full',
        )}
      >
        <Suspense>
          <Header place={place} documentId={documentId} />
        </Suspense>
      </div>
      {place === 'document' && (
        <Suspense>
          <CollapseButton />
        </Suspense>
      )}
    </>
  )
}
