import { base64ToBlob } from '@/core/files/blobs'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { APP_SCHEME, rootRoute, silentCallbackRoute } from '@/core/navigation/routes'
import { openFile } from '@/document-actions/open-file'
import { runTopBackButtonHandler } from '@/ui/kit/back-button'
import { messageError } from '@/ui/toasts/toasts-slice'

interface ViewedFile {
  /** In the application's cache */
  readonly path: string
  readonly name?: string
  readonly type: string
}

interface PhonePlugins {
  readonly App: {
    addListener(event: 'appUrlOpen', listener: (link: { readonly url: string }) => void): unknown
    addListener(event: 'backButton', listener: () => void): unknown
    minimizeApp(): Promise<unknown>
  }
  readonly SplashScreen: { hide(): Promise<unknown> }
  readonly ViewIntent: { addListener(event: 'onView', listener: (file: ViewedFile) => void): unknown }
  readonly Filesystem: Record<
    'readFile' | 'deleteFile',
    (file: { readonly path: string; readonly directory: 'CACHE' }) => Promise<{ readonly data: string }>
  >
}

/** Where in the application a link leads: its own scheme, or an address of the web that the phone has handed over */
export function placeOfLink(link: string): string | undefined {
  const isOwn = link.startsWith(APP_SCHEME)
  if (!isOwn && !URL.canParse(link)) return undefined
  const { pathname, search, hash } = new URL(isOwn ? link.slice(APP_SCHEME.length) || '/' : link, 'https://app')
  const isForPage = !pathname.includes(silentCallbackRoute()) && !pathname.startsWith('/content://')
  return isForPage ? pathname + search + hash : undefined
}

/** A file from another application. It stays in the cache until it is kept here. */
async function openViewed({ Filesystem }: PhonePlugins, { path, name, type }: ViewedFile): Promise<void> {
  const title = name || 'New document'
  const place = { path, directory: 'CACHE' } as const
  try {
    const { data } = await Filesystem.readFile(place)
    if (await openFile(new File([base64ToBlob(data, type)], title, { type }))) await Filesystem.deleteFile(place)
  } catch (failure) {
    console.error('Opening a file of another application failed', failure)
    messageError(`"${title}" could not be opened. It is still where it came from.`)
  }
}

const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"][data-state="open"]'

/** What lies over the screen closes first, then the way leads to the documents. False where there is no way back. */
function goBack(): boolean {
  if (runTopBackButtonHandler()) return true
  if (document.querySelector(LAYERS)) {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
    return true
  }
  const isHome = getHistory().location.pathname === rootRoute()
  if (!isHome) pushLocation(rootRoute())
  return !isHome
}

/** Links, the back button, and files of other applications come from the phone around the page. */
export function listenToPhone(): void {
  const { Capacitor } = globalThis as { Capacitor?: { readonly Plugins?: Partial<PhonePlugins> } }
  const plugins = Capacitor?.Plugins as PhonePlugins | undefined
  plugins?.App?.addListener('appUrlOpen', ({ url }) => {
    const place = placeOfLink(url)
    if (place) pushLocation(place)
  })
  plugins?.App?.addListener('backButton', () => {
    if (!goBack()) void plugins.App.minimizeApp()
  })
  plugins?.ViewIntent?.addListener('onView', (file) => void openViewed(plugins, file))
  void plugins?.SplashScreen?.hide()
}
