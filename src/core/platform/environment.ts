import { getLocalStorageItem } from '../storage/local-storage'

interface CrashReportKeys {
  publicKey: string
  projectId: string
}

/** Addresses, client ids and keys of one deployment of the services. An empty one switches its feature off. */
export interface Environment {
  webUrl: string
  apiUrl: string
  accountsApiUrl: string
  accountsApplicationId: string
  authorityFqdn: string
  identityServerUrl: string
  identityApiUrl: string
  clientId: string
  amplitudeApiKey: string
  veroApiKey: string
  segment: string
  gapiClientId: string
  onedriveClientId: string
  dropboxClientId: string
  /** Of the drives' services, where they aren't the usual ones: JSON, by drive and service */
  driveAddresses: string
  googleFontsApiKey: string
  /** Accounts with an address of this domain see developer tools. */
  staffEmailDomain: string
  seqDomain: string
  seqKey: string
  integrationService: string
  /** Where the native applications can be downloaded */
  appDownloadUrl: string
  /** A film that shows newcomers what the application does */
  introVideoUrl: string
  /** Origins, parted by blanks, of pages that may hand over files and fetch them, and of files that chats link to */
  fileLoaderOrigins: string
  /** Origins, parted by blanks, of mail add-ons that may get documents from the picker */
  addOnOrigins: string
  /** What the server can't convert, and the program that it lacks for it: { "docx-to-pdf": "LibreOffice" } */
  missingConversions: Readonly<Record<string, string>>
  /** Gets what users say where there is no server to send it to */
  supportEmail: string
  /** The page where people get help */
  supportUrl: string
  /** The page with the terms and the privacy policy */
  termsUrl: string
  /** Hosts, parted by blanks, that a link to this page may lead on to after signing in */
  redirectHosts: string
  /** The host that takes crash reports. */
  sentryIngestHost: string
  sentry: { web: CrashReportKeys; android: CrashReportKeys }
  /** Where analytics are posted to, parted by blanks: crash reports don't list these calls. */
  quietAddresses: string
  /** Keeps the files of a sibling of this application: nobody reports what fails there. */
  siblingStorageHost: string
}

const UNSET: Environment = {
  sentryIngestHost: '',
  sentry: { web: { publicKey: '', projectId: '' }, android: { publicKey: '', projectId: '' } },
  seqDomain: '',
  seqKey: '',
  integrationService: '',
  webUrl: '',
  apiUrl: '',
  accountsApiUrl: '',
  accountsApplicationId: '',
  authorityFqdn: '',
  identityServerUrl: '',
  identityApiUrl: '',
  clientId: '',
  amplitudeApiKey: '',
  veroApiKey: '',
  segment: '',
  gapiClientId: '',
  onedriveClientId: '',
  dropboxClientId: '',
  driveAddresses: '',
  googleFontsApiKey: '',
  staffEmailDomain: '',
  appDownloadUrl: '',
  introVideoUrl: '',
  fileLoaderOrigins: '',
  addOnOrigins: '',
  missingConversions: {},
  supportEmail: '',
  supportUrl: '',
  termsUrl: '',
  redirectHosts: '',
  quietAddresses: '',
  siblingStorageHost: '',
}

/**
 * The places where the services may run. They are alike until whoever runs them fills in the values here, or gives them to
 * a built page as `window.customEnv`.
 */
export const ENVIRONMENTS = {
  ellipse: UNSET,
  staging: UNSET,
  callout: UNSET,
  production: UNSET,
  preprod: UNSET,
  polyline: UNSET,
  development: UNSET,
} satisfies Record<string, Environment>

export type EnvironmentName = keyof typeof ENVIRONMENTS

/** The domain of the live application: there, nobody can switch to another environment. */
const PRODUCTION_DOMAIN = ''

export function isOutsideMakerDomain(origin = globalThis.location?.origin ?? '', domain = PRODUCTION_DOMAIN): boolean {
  return domain === '' || !origin.endsWith(domain)
}

export function selectEnvironment(wanted: string | null, isSwitchable: boolean): EnvironmentName {
  return isSwitchable && wanted && Object.hasOwn(ENVIRONMENTS, wanted) ? (wanted as EnvironmentName) : 'production'
}

type Values<Keys extends readonly (keyof Environment)[]> = { [I in keyof Keys]: Environment[Keys[I]] | undefined }

export interface AppConfig extends Environment {
  env: EnvironmentName
  /** The values of the keys, with a warning for each that is missing or empty. */
  assert<Key extends keyof Environment>(key: Key): Environment[Key] | undefined
  assert<const Keys extends readonly (keyof Environment)[]>(keys: Keys): Values<Keys>
}

export function createAppConfig(env: EnvironmentName, custom: Partial<Environment> = {}): AppConfig {
  const values = { env, ...ENVIRONMENTS[env], ...custom }

  function assertOne(key: keyof Environment) {
    if (values[key]) return values[key]
    console.warn(`__config__ assert: "${key}" does not exist in the config.[pdf|projects] or the customEnv.`)
    return undefined
  }
  function assert(keys: keyof Environment | readonly (keyof Environment)[]): unknown {
    return typeof keys === 'string' ? assertOne(keys) : keys.map(assertOne)
  }
  return { ...values, assert: assert as AppConfig['assert'] }
}

/** Selected once: switching means storing another name under "env" and loading the page again. */
export const appConfig = createAppConfig(
  selectEnvironment(getLocalStorageItem('env'), isOutsideMakerDomain()),
  (globalThis as { customEnv?: Partial<Environment> }).customEnv,
)

export function getPdfConfig(): AppConfig {
  return appConfig
}
