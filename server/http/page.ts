import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Hono } from 'hono'
import { contentPolicy } from '@/core/platform/content-policy'
import type { Environment } from '@/core/platform/environment'
import { pick } from '@/core/values/records'
import type { Settings } from '../settings'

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
    const page = await readFile(join(settings.pageFolder, 'index.html'), 'utf8')
    return context.html(page.replace('<head>', `<head><script>${script}</script>`), 200, {
      'Cache-Control': 'no-cache',
    })
  })
}
