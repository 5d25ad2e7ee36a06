import { setHostTheme } from '@/account/theme-mode'
import { replaceLocation } from '@/core/navigation/browser-history'
import { requestHost, setHostPlatformId } from '@/core/platform/desktop-host'

/** Hosts of earlier versions never answer. */
const PATIENCE_MS = 1000

/** The native window says who it is, and in which colours it stands. */
export async function greetDesktopHost(): Promise<void> {
  // What is opened from outside takes the place of the page that was shown.
  window.addEventListener('openUrl', (event) => {
    const { url } = (event as CustomEvent<{ url?: string } | null>).detail ?? {}
    if (url) replaceLocation(url)
  })
  const id = new URLSearchParams(window.location.search).get('webview-controller')
  if (id !== null) setHostPlatformId(id)
  await Promise.race([
    requestHost<{ mode?: string }>('getUIColorMode').then(({ mode }) =>
      setHostTheme(mode === 'dark' ? 'dark' : 'light'),
    ),
    new Promise((resolve) => setTimeout(resolve, PATIENCE_MS)),
  ])
}
