import { createRoot, type Root } from 'react-dom/client'
import { loadPart } from '@/core/async/load-part'
import { APP_VERSION } from '@/core/diagnostics/app-version'
import { initCrashReporting } from '@/core/diagnostics/crash-reporting'
import { enforceContentPolicy } from '@/core/platform/content-policy'
import { initWebViewBridge, isWebViewHost } from '@/core/platform/desktop-host'
import { appConfig } from '@/core/platform/environment'
import { keepPageCopy } from '@/core/platform/page-copy'
import { renewWhenLost } from '@/core/platform/page-renewal'
import { bearWithTranslation } from '@/core/platform/page-translation'
import { appPlatform } from '@/core/platform/platform'
import { getPersistor } from '@/core/store/access'
import { followBreakpoint } from '@/core/store/ui-state'
import { wordsOf } from '@/core/values/text'
import { bringBackLostDocuments, keepFilesOfOpenDocuments } from '@/documents/operations/lost-documents'
import { installConsoleTaps } from '@/help/developer-settings/console-taps'
import { installResetHooks } from '@/help/developer-settings/reset-app'
import { App } from './app'
import { Header } from './app-header'
import { openAuthGate } from './auth-gate/auth-gate'
import { greetDesktopHost } from './hosts/desktop-host'
import { watchForNewVersion } from './new-version'
import { listenForOpenFile } from './open-url/listen-for-files'
import { hearRestingFingers } from './resting-fingers'
import { findScreen, type ScreenRow } from './screen-table'

/** The first screen already depends on what was saved, so that comes first. */
export async function start(root: HTMLElement, screens: readonly ScreenRow[]): Promise<Root> {
  // The development server brings scripts and styles that the rules forbid, and each change at once.
  if (import.meta.env.PROD) {
    enforceContentPolicy(appConfig)
    watchForNewVersion()
    keepPageCopy()
  }
  const first = findScreen(screens, window.location)
  // Fetched meanwhile; only the saved state knows who belongs to the staff.
  const fetched = Promise.all([
    first?.audience === 'everyone' && first.Screen.load(),
    first?.header && Header.load(),
  ]).catch(() => undefined)
  if (appConfig.seqKey && appConfig.seqDomain)
    import('./error-logging')
      .then(({ startErrorLogging }) => startErrorLogging())
      .catch((failure) => console.warn('Errors are not logged', failure))
  installResetHooks()
  installConsoleTaps()
  initWebViewBridge()
  const greeted = isWebViewHost() ? greetDesktopHost() : undefined
  if (appPlatform() === 'phone')
    import('./hosts/phone-shell')
      .then(({ listenToPhone }) => listenToPhone())
      .catch((failure) => console.warn('The phone shell is not heard', failure))
  listenForOpenFile()
  followBreakpoint()
  const reports = appConfig.sentry[appPlatform() === 'phone' ? 'android' : 'web']
  void initCrashReporting({
    sentryPublicKey: reports.publicKey,
    sentryProjectId: reports.projectId,
    ingestHost: appConfig.sentryIngestHost,
    platform: appPlatform(),
    version: APP_VERSION,
    buildNumber: 'unknown-build',
    environment: appConfig.env,
    quietAddresses: wordsOf(appConfig.quietAddresses),
    siblingStorageHost: appConfig.siblingStorageHost,
  })
  // The worker takes a moment to start: its first document needn't wait for that, and tries again if it failed.
  import('@/documents/worker/pdf-sdk-client')
    .then(({ pdfSdkClient }) => pdfSdkClient.load())
    .catch((failure) => console.warn('Starting the PDF worker failed', failure))
  renewWhenLost()
  await getPersistor()?.start()
  keepFilesOfOpenDocuments()
  await bringBackLostDocuments().catch((failure) => console.warn('Looking for lost documents failed', failure))
  await openAuthGate()
  await greeted
  // Without services, everything stays on the device.
  if (appConfig.apiUrl)
    loadPart(() => import('./cloud-connection'), Number.POSITIVE_INFINITY)
      .then(({ connectCloud }) => connectCloud())
      .catch((failure) => console.warn('Connecting with the services failed', failure))
  // React shows what is missing at first only after 300 ms, however soon it has come. Until then, the page's own splash stands.
  await fetched
  bearWithTranslation()
  hearRestingFingers()
  const app = createRoot(root)
  app.render(<App screens={screens} />)
  return app
}
