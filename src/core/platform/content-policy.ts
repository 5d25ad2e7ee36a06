import { wordsOf } from '../values/text'
import { driveOrigins } from './drive-addresses'
import type { Environment } from './environment'

/** The settings that name a service: addresses, or hosts alone */
const SERVICES = [
  'webUrl',
  'apiUrl',
  'accountsApiUrl',
  'authorityFqdn',
  'identityServerUrl',
  'identityApiUrl',
  'integrationService',
  'seqDomain',
  'sentryIngestHost',
] as const satisfies readonly (keyof Environment)[]

/** Each with its twin for live connections, which no rule for HTTP covers */
function originsOf(environment: Partial<Environment>): string[] {
  const hosts = SERVICES.map((name) => environment[name]).filter((address) => Boolean(address))
  const origins = hosts.map((host) => new URL(/^https?:/.test(host ?? '') ? String(host) : `https://${host}`).origin)
  return [...new Set(origins)].flatMap((origin) => [origin, origin.replace(/^http/, 'ws')])
}

/** The public list of fonts, and their files */
const FONT_ORIGINS = ['https://www.googleapis.com', 'https://fonts.gstatic.com']

/**
 * What the page may load, and from where, as a Content-Security-Policy: its own files, what it makes itself, and the
 * services of its settings. A new kind of service has to be named here.
 */
export function contentPolicy(environment: Partial<Environment>): string {
  const services = originsOf(environment)
  const { services: drives, contents } = driveOrigins(environment)
  const loaders = wordsOf(environment.fileLoaderOrigins)
  const fonts = environment.googleFontsApiKey ? FONT_ORIGINS : []
  const rules = {
    'default-src': ["'self'"],
    // PDFium is WebAssembly.
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...drives],
    // Components bring rules and attributes of their own.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'blob:', 'data:', ...services, ...drives, ...contents],
    'font-src': ["'self'", 'blob:', 'data:', ...fonts],
    'connect-src': ["'self'", 'blob:', 'data:', ...services, ...drives, ...contents, ...loaders, ...fonts],
    'frame-src': ["'self'", ...services, ...loaders, ...drives],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

/** Wherever the page is served, and whatever services it was given there. From here on, the rules hold. */
export function enforceContentPolicy(environment: Partial<Environment>): void {
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = contentPolicy(environment)
  document.head.append(policy)
}
