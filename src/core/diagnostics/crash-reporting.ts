import type { Breadcrumb, BreadcrumbHint, captureException } from '@sentry/browser'
import { setErrorReporter } from '../errors'
import type { CrashClient } from './crash-client'

export interface CrashReportSettings {
  sentryPublicKey: string
  sentryProjectId: string
  /** The host that takes the reports. */
  ingestHost: string
  platform: string
  version: string
  buildNumber: string
  environment: string
  /** Posts to these addresses leave no breadcrumb. */
  quietAddresses?: readonly string[]
  siblingStorageHost?: string
}

export type ReportHint = Parameters<typeof captureException>[1]

type Use = (client: CrashClient) => void

/** What is reported while the client loads; at most so much, should it never arrive. */
const MAX_WAITING = 100

let client: CrashClient | undefined
let waiting: Use[] | undefined = []

function withClient(use: Use): void {
  try {
    if (client) use(client)
    else if (waiting && waiting.length < MAX_WAITING) waiting.push(use)
  } catch (failure) {
    // console.error would be reported in its turn.
    console.warn('Reporting failed', failure)
  }
}

/**
 * Called once at start-up. Without keys and an address nothing is loaded, kept or sent; with them the client loads
 * beside everything else and nothing waits for it.
 */
export async function initCrashReporting(settings: CrashReportSettings): Promise<void> {
  if (!settings.sentryPublicKey || !settings.sentryProjectId || !settings.ingestHost) {
    waiting = undefined
    return
  }
  setErrorReporter(reportError)
  try {
    const { startCrashClient } = await import('./crash-client')
    client = startCrashClient(settings)
  } catch (failure) {
    console.warn('Crash reporting could not be started', failure)
  }
  const kept = waiting ?? []
  waiting = undefined
  for (const use of kept) withClient(use)
}

export function addBreadcrumb(breadcrumb: Breadcrumb, hint?: BreadcrumbHint): void {
  // The time is that of the event, not of the client's arrival.
  const timed = { timestamp: Date.now() / 1000, ...breadcrumb }
  withClient((reports) => reports.addBreadcrumb(timed, hint))
}

export function reportError(error: unknown, hint?: ReportHint): void {
  withClient((reports) => reports.captureException(error, hint))
}

/** For error boundaries, which know the components above the fault. */
export function reportBoundaryError(error: unknown, componentStack: string, hint?: ReportHint): void {
  withClient((reports) =>
    reports.withScope((scope) => {
      scope.setContext('react', { componentStack })
      reports.captureException(error, hint)
    }),
  )
}

const reportedKeys = new Set<string>()

/** For faults that would come again with every frame or request. */
export function reportErrorOnce(key: string, error: unknown, hint?: ReportHint): void {
  if (reportedKeys.has(key)) return
  reportedKeys.add(key)
  reportError(error, hint)
}

/** Goes with every later report; the object may still be changed. */
export function setReportContext(name: string, context: Record<string, unknown>): void {
  withClient((reports) => reports.setContext(name, context))
}

export function registerWorkerForReports(worker: Worker): void {
  withClient((reports) => reports.addWorker(worker))
}
