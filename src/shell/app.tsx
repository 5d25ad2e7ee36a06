import { type ReactNode, Suspense, useEffect } from 'react'
import { useLocation } from 'react-router'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useThemeMode } from '@/account/theme-mode'
import { WindowDrop } from '@/builder/file-drop/window-drop'
import { useUserColors } from '@/canvas/live/user-colors'
import { lazyPart } from '@/core/async/load-part'
import { useWindowEvent } from '@/core/hooks/effects'
import { matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { HistoryRouter } from '@/core/navigation/browser-history'
import { matchPathParams } from '@/core/navigation/routes'
import { appPlatform } from '@/core/platform/platform'
import { useStoreSelector } from '@/core/store/access'
import { DialogBoundary, ErrorBoundary } from '@/ui/failures/error-boundary'
import { isDialogFocused } from '@/ui/kit/dialog/dialog-focus'
import { forgetShownDialogs, ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { ComponentsRoot } from '@/ui/kit/event-bus'
import { PersonColors } from '@/ui/kit/person-color'
import { cx } from '@/ui/style/class-names'
import { RootStyleProvider } from '@/ui/style/themes'
import { AppHeader } from './app-header'
import { AppDialogs } from './dialogs'
import { Events } from './events'
import { useBatchOfAddress } from './open-batch'
import { OpeningFile } from './opening-file'
import { type ScreenRow, selectScreen } from './screen-table'
import { Splash } from './splash'

// The first screen shows before the icons are there.
const SignInGate = lazyPart(async () => (await import('./hosts/sign-in-gate')).SignInGate)
const Messages = lazyPart(async () => (await import('@/ui/toasts/toast-banners')).Messages, Infinity)

const { selectAllAnnotations, undo, redo, extraWindowsRedo } = keyboardShortcuts
const KEYS_OF_BROWSER = [selectAllAnnotations, undo, redo, extraWindowsRedo]

/** While a menu or dialog is open, the browser would select all that lies below it, and undo what was typed there last. */
function keepPageBelow(event: KeyboardEvent): void {
  const isBrowsers = KEYS_OF_BROWSER.some((shortcut) => matchesShortcut(event, shortcut))
  if (isBrowsers && isDialogFocused() && !isTextEntryTarget(event)) event.preventDefault()
}

interface FrameProps {
  readonly theme: 'dark' | undefined
  readonly header: ReactNode
  /** The one that is open */
  readonly documentId: string | undefined
  /** Nothing opens before somebody has signed in. */
  readonly isGated: boolean
  readonly children: ReactNode
}

function Frame({ theme, header, documentId, isGated, children }: FrameProps) {
  useBatchOfAddress()
  // After all who have these keys in a window of their own
  useWindowEvent('keydown', keepPageBelow)
  const chosen = useThemeMode()
  // The class stands here: a dark region inside a light one mixes both.
  const mode = theme ?? chosen
  return (
    <PersonColors value={useUserColors(documentId ?? '')}>
      <RootStyleProvider mode={mode} className={cx(mode, 'size-full')}>
        <ComponentsRoot className="size-full">
          <WindowDrop>
            <div className="relative flex size-full flex-col">
              {header}
              <div className="isolate min-h-0 flex-1">{children}</div>
            </div>
          </WindowDrop>
          {!isGated && <OpeningFile />}
          <DialogBoundary onFail={forgetShownDialogs}>
            <ShownDialogs />
          </DialogBoundary>
        </ComponentsRoot>
        <Suspense>
          <Messages />
        </Suspense>
        <AppDialogs />
        <Events documentId={documentId} />
      </RootStyleProvider>
    </PersonColors>
  )
}

interface AppProps {
  readonly screens: readonly ScreenRow[]
}

function ShownScreen({ screens }: AppProps) {
  const location = useLocation()
  const row = useStoreSelector(selectScreen(screens, location))
  useEffect(() => {
    for (const { isFetchedAhead, Screen } of screens) if (isFetchedAhead) Screen.load().catch(() => undefined)
  }, [screens])
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  if (!row) return null
  const { Screen, route, theme, header } = row
  const isGated = isGuest && appPlatform() === 'phone' && header !== undefined
  const params = matchPathParams(location, route)
  const screen = (
    // What fails on one screen must not cover the next.
    <ErrorBoundary key={route}>
      <Suspense fallback={<Splash />}>{isGated ? <SignInGate /> : <Screen params={params} />}</Suspense>
    </ErrorBoundary>
  )
  if (theme === 'own') return screen
  return (
    <Frame
      theme={theme}
      header={header && !isGated && <AppHeader place={header} documentId={params.documentId} />}
      documentId={params.documentId}
      isGated={isGated}
    >
      {screen}
    </Frame>
  )
}

export const App = (props: AppProps) => (
  <ErrorBoundary withoutRouter>
    <HistoryRouter>
      <ShownScreen {...props} />
    </HistoryRouter>
  </ErrorBoundary>
)
