import {
  addBreadcrumb,
  captureConsoleIntegration,
  captureException,
  init,
  setContext,
  webWorkerIntegration,
  withScope,
} from '@sentry/browser'
import { setBreadcrumbRecorder } from '../store/store'
import { escapeRegExp } from '../values/text'
import { startBrowserStateContext } from './browser-state'
import type { CrashReportSettings } from './crash-reporting'
import { filterBreadcrumb, filterEvent, IGNORED_MESSAGES, withoutSecrets } from './report-filters'

/** Starts the error-reporting service's client. Loaded only where reports have somewhere to go. */
export function startCrashClient(settings: CrashReportSettings) {
  let isUnloading = false
  globalThis.window?.addEventListener('beforeunload', () => {
    isUnloading = true
  })

  const { quietAddresses = [], siblingStorageHost } = settings
  const siblingStorage = siblingStorageHost ? [new RegExp(`GET .*${escapeRegExp(siblingStorageHost)}`)] : []
  const workers = webWorkerIntegration({ worker: [] })
  init({
    dsn: `https://${settings.sentryPublicKey}@${settings.ingestHost}/${settings.sentryProjectId}`,
    environment: settings.environment,
    release: `${settings.version}-${settings.buildNumber}`,
    tracesSampleRate: settings.environment === 'production' ? 0.01 : 1,
    integrations: [workers, captureConsoleIntegration({ levels: ['error', 'assert'] })],
    initialScope: { tags: { platform: settings.platform } },
    ignoreErrors: [...IGNORED_MESSAGES, ...siblingStorage],
    beforeSend: (event, hint) => filterEvent(event, hint, isUnloading),
    // Sent as whole transactions, which can be stripped as events are.
    traceLifecycle: 'static',
    beforeSendTransaction: withoutSecrets,
    beforeBreadcrumb: (breadcrumb) => filterBreadcrumb(breadcrumb, quietAddresses),
  })
  if (globalThis.document) startBrowserStateContext((context) => setContext('browserState', context))

  setBreadcrumbRecorder((message) => addBreadcrumb({ level: 'debug', category: 'store', message }))

  return { addBreadcrumb, captureException, setContext, withScope, addWorker: workers.addWorker }
}

export type CrashClient = ReturnType<typeof startCrashClient>
