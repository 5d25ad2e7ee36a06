import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Hono, HonoRequest } from 'hono'
import { contentPolicy } from '@/core/platform/content-policy'
import type { Environment } from '@/core/platform/environment'
import { pick } from '@/core/values/records'
import type { Settings } from '../settings'
import { tagOf } from './entity-tags'

/** Settings that hold for the page, too */
const FOR_PAGE = [
  'clientId',
  'fileLoaderOrigins',
  'integrationService',
  'introVideoUrl',
  'redirectHosts',
  'addOnOrigins',
  'staffEmailDomain',
  'supportUrl',
  'termsUrl',
  'gapiClientId',
  'googleFontsApiKey',
  'onedriveClientId',
  'dropboxClientId',
  'driveAddresses',
] as const satisfies readonly (keyof Settings & keyof Environment)[]

/** Where the page finds the services */
export const pageEnvironment = (
  settings: Settings,
  missingConversions: Environment['missingConversions'],
): Partial<Environment> => {
  const { publicUrl } = settings
  return {
    ...pick(settings, FOR_PAGE),
    missingConversions,
    webUrl: publicUrl,
    apiUrl: `${publicUrl}/api/v1`,
    accountsApiUrl: `${publicUrl}/accounts/api/v1`,
    authorityFqdn: publicUrl,
    identityServerUrl: publicUrl,
    identityApiUrl: `${publicUrl}/identity/api/v1`,
  }
}

/** For a script inside the page, where "</script>" would end it */
const forScript = (value: unknown) => JSON.stringify(value).replaceAll('<', '\\u003c')

/** Safari, and every browser on iPads and iPhones. Others only say that they are like it. */
const isWebKit = (agent = ''): boolean => agent.includes('AppleWebKit/') && !/Chrom(e|ium)\//.test(agent)

/**
 * WebKit freezes a page that is left, for "Back", in the middle of what it writes, and no other page gets at the databases
 * as long as that lasts. Only "no-store" keeps it from that. Then it has no copy either for a tab that it has ended in the
 * background, and that is shown again without a connection. So the page asks for one in a frame (`core/platform/page-copy.ts`),
 * and once more whether that is still right: the copy takes on the "no-store" of this second answer.
 */
function answerWebKit(request: HonoRequest, page: string): { status: 200 | 304; headers: Record<string, string> } {
  const tag = tagOf(page)
  // What packs an answer marks its tag as weak.
  const isKnown = request.header('If-None-Match')?.replace(/^W\//, '') === tag
  const isFirstCopy = request.header('Sec-Fetch-Dest') === 'iframe' && !isKnown
  return { status: isKnown ? 304 : 200, headers: { 'Cache-Control': isFirstCopy ? 'no-cache' : 'no-store', ETag: tag } }
}

/** Serves the built page, with the addresses of the services written into it. */
export function addPage(
  app: Hono<{ Bindings: HttpBindings }>,
  settings: Settings,
  environment: Partial<Environment>,
): void {
  const script = `window.customEnv=${forScript(environment)}`
  const hash = createHash('sha256').update(script).digest('base64')
  const policy =
    `${contentPolicy(environment).replace("script-src 'self'", `script-src 'self' 'sha256-${hash}'`)}; frame-ancestors 'self' ${settings.fileLoaderOrigins}`.trim()
  const headers = {
    'Content-Security-Policy': policy,
    // Addresses of documents hold tokens of links.
    'Referrer-Policy': 'no-referrer',
    'X-Content-Type-Options': 'nosniff',
  }
  const root = relative(process.cwd(), settings.pageFolder) || '.'
  const file = serveStatic({ root, precompressed: true })

  app.get('*', async (context, next) => {
    for (const [name, value] of Object.entries(headers)) context.header(name, value)
    const isFile = /\.\w+$/.test(context.req.path)
    if (!isFile || context.req.path === '/index.html') return next()
    const found = await file(context, async () => undefined)
    if (!found) return context.text('Not found', 404)
    // Their names hold a sum of what is in them.
    const keep = context.req.path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache'
    found.headers.set('Cache-Control', keep)
    return found
  })
  app.get('*', async (context) => {
    const built = await readFile(join(settings.pageFolder, 'index.html'), 'utf8')
    const page = built.replace('<head>', `<head><script>${script}</script>`)
    context.header('Vary', 'User-Agent')
    if (!isWebKit(context.req.header('User-Agent'))) return context.html(page, 200, { 'Cache-Control': 'no-cache' })
    const { status, headers } = answerWebKit(context.req, page)
    return status === 304 ? context.body(null, status, headers) : context.html(page, status, headers)
  })
}
