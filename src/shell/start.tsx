import { createRoot } from 'react-dom/client'
import { initWebViewBridge } from '@/core/desktop-host'
import { initCrashReporting } from '@/core/diagnostics/crash-reporting'
import { appConfig } from '@/core/environment'
import { appPlatform } from '@/core/platform'
import { getPersistor } from '@/core/store/access'
import { pdfSdkClient } from '@/documents/worker/pdf-sdk-client'
import { App } from './app'

/** The first screen already depends on what was saved, so that comes first. */
export async function start(root: HTMLElement): Promise<void> {
  initWebViewBridge()
  void initCrashReporting({
    sentryPublicKey: appConfig.sentry.web.publicKey,
    sentryProjectId: appConfig.sentry.web.projectId,
    ingestHost: appConfig.sentryIngestHost,
    platform: appPlatform(),
    version: '',
    buildNumber: '',
    environment: appConfig.env,
  })
  // The worker takes a moment to start: its first document needn't wait for that.
  void pdfSdkClient.load()
  await getPersistor()?.start()
  createRoot(root).render(<App />)
}
