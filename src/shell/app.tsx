import { type ReactNode, Suspense, useEffect } from 'react'
import { useLocation } from 'react-router'
import { useThemeMode } from '@/account/theme-mode'
import { WindowDrop } from '@/builder/file-drop/window-drop'
import { lazyPart } from '@/core/async/load-part'
import { HistoryRouter } from '@/core/navigation/browser-history'
import { useStoreSelector } from '@/core/store/access'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { ComponentsRoot } from '@/ui/kit/event-bus'
import { cx } from '@/ui/style/class-names'
import { RootStyleProvider } from '@/ui/style/themes'
import { AppDialogs } from './dialogs'
import { useBatchOfAddress } from './open-batch'
import { OpeningFile } from './opening-file'
import { findScreen, maySee, type ScreenRow } from './screen-table'
import { Splash } from './splash'

// The first screen shows before the icons are there.
const Messages = lazyPart(async () => (await import('@/ui/toasts/toast-banners')).Messages, Infinity)

function Frame({ theme, children }: { readonly theme: 'dark' | undefined; readonly children: ReactNode }) {
  useBatchOfAddress()
  const chosen = useThemeMode()
  // The class stands here: a dark region inside a light one mixes both.
  const mode = theme ?? chosen
  return (
    <RootStyleProvider mode={mode} className={cx(mode, 'size-full')}>
      <ComponentsRoot className="size-full">
        <WindowDrop>{children}</WindowDrop>
        <OpeningFile />
        <ShownDialogs />
      </ComponentsRoot>
      <Suspense>
        <Messages />
      </Suspense>
      <AppDialogs />
    </RootStyleProvider>
  )
}

interface AppProps {
  readonly screens: readonly ScreenRow[]
}

function ShownScreen({ screens }: AppProps) {
  const row = findScreen(screens, useLocation())
  const isAllowed = useStoreSelector(maySee(row))
  useEffect(() => {
    for (const { isLikelyNext, Screen } of screens) if (isLikelyNext) Screen.load().catch(() => undefined)
  }, [screens])
  if (!row || !isAllowed) return null
  const { Screen, params, route, theme } = row
  const screen = (
    // What fails on one screen must not cover the next.
    <ErrorBoundary key={route}>
      <Suspense fallback={<Splash />}>
        <Screen params={params} />
      </Suspense>
    </ErrorBoundary>
  )
  return theme === 'own' ? screen : <Frame theme={theme}>{screen}</Frame>
}

export const App = (props: AppProps) => (
  <ErrorBoundary withoutRouter>
    <HistoryRouter>
      <ShownScreen {...props} />
    </HistoryRouter>
  </ErrorBoundary>
)
