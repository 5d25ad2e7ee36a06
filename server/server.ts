/*
 * Puts the parts of the server together, starts listening and gives back what is needed to use and
 * stop it. Settings decide where files are kept; the store, the database and the programs that
 * read files become the services that route handlers work with. A request comes in at one HTTP
 * server, which passes it either to the sign-in library or to the Hono app, where middleware,
 * routes, a catch-all for unknown addresses and the page follow in that order. Anything started
 * here that keeps running must also be ended in stop, before the database closes.
 */
import { chmodSync, mkdirSync } from 'node:fs'
import { createServer as createHttpServer, type Server } from 'node:http'
import { join } from 'node:path'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import type { Environment } from '@/core/platform/environment'
import { SERVER_START, SERVER_WORD } from '@/core/platform/server-word'
import { invitationRoutes } from './access/invitation-routes'
import { peopleRoutes } from './access/people-routes'
import { collectionRoutes } from './collections/markup-collections'
import { templateRoutes } from './collections/template-routes'
import { toolbarRoutes } from './collections/toolbar-routes'
import { conversionRoutes } from './conversions/conversion-routes'
import { createConverter } from './conversions/converter'
import { createPlotter } from './conversions/drawings/plotter'
import { createPdfReader } from './conversions/pdf-reader'
import { type Database, openDatabase } from './database/database'
import { beginWork, startRoutes } from './database/starts'
import { announceBytes, sweepRegularly } from './database/sweeping'
import { bookmarkRoutes } from './documents/bookmark-routes'
import { documentRoutes } from './documents/document-routes'
import { layerRoutes } from './documents/layer-routes'
import { markupRoutes } from './documents/markup-routes'
import { createMarkupWriter } from './documents/markup-writer'
import { createModifiedNews } from './documents/modified-news'
import { pageRoutes } from './documents/page-changes'
import { scaleRoutes } from './documents/scale-routes'
import { driveRoutes } from './drives/drive-routes'
import { requestSyncsRegularly } from './drives/sync-requests'
import { createFileAddresses } from './files/addresses'
import { createFolderPlace } from './files/byte-places'
import { startJobProcess } from './files/job-process'
import { openObjectStore } from './files/object-store'
import { createPagePictures } from './files/page-pictures'
import { resourceRoutes } from './files/resource-routes'
import { createFileStore } from './files/store'
import { addRoutes } from './http/app'
import type { Routes, Services } from './http/call'
import { notFound } from './http/failures'
import { forgetRest } from './http/large-bodies'
import { addPage, pageEnvironment } from './http/page'
import { endSlowRequests } from './http/slow-requests'
import { attachDoors } from './hub/door'
import { createHub } from './hub/hub'
import { createSigningHub } from './hub/signing'
import { accountRoutes } from './identity/account-routes'
import { moveAvatars } from './identity/avatars'
import { confirmationRoutes } from './identity/email-confirmation'
import { fontRoutes } from './identity/page-frame'
import { passwordRoutes } from './identity/password-pages'
import { createProvider } from './identity/provider'
import { createSignInPages } from './identity/sign-in-pages'
import { createTokens, makeSigningKey } from './identity/tokens'
import { deliverRegularly } from './mail/delivery'
import { feedbackRoutes } from './mail/feedback-routes'
import { forgetMails } from './mail/mails'
import { outboxRoutes } from './mail/outbox-page'
import { organizationRoutes } from './organizations/organization-routes'
import { reasonOf, WrongSetting } from './setting-rules'
import type { Settings } from './settings'

/**
 * If two groups had the same key, the later one would silently replace the earlier. The hubs'
 * routes join only in startServer, because they belong to one running server.
 */
const ROUTES: Routes = {
  ...accountRoutes,
  ...bookmarkRoutes,
  ...collectionRoutes,
  ...confirmationRoutes,
  ...conversionRoutes,
  ...feedbackRoutes,
  ...fontRoutes,
  ...organizationRoutes,
  ...templateRoutes,
  ...documentRoutes,
  ...driveRoutes,
  ...invitationRoutes,
  ...layerRoutes,
  ...markupRoutes,
  ...outboxRoutes,
  ...pageRoutes,
  ...passwordRoutes,
  ...peopleRoutes,
  ...resourceRoutes,
  ...scaleRoutes,
  ...startRoutes,
  ...toolbarRoutes,
}

/** All but the page */
const SERVICES = ['/api/*', '/identity/*', '/accounts/*', '/files/*']

/** They come from anybody, and are a few fields. */
const FORMS = [
  '/identity/sign-in/*',
  '/identity/confirm/*',
  '/identity/password/*',
  '/identity/external-authorization/*',
  '/organizations/join/*',
]

/** For a page that is served elsewhere. Tokens alone say who calls, so no cookie comes along. */
const allowPages = (origins: readonly string[]) =>
  cors({
    origin: [...origins],
    allowMethods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
    exposeHeaders: [
      'x-document-version',
      'X-CorrelationId',
      'Content-Length',
      'Content-Type',
      'ETag',
      SERVER_WORD.name,
      SERVER_START,
    ],
    maxAge: 3600,
  })

/** What the sign-in library answers itself */
const SIGN_IN = /^\/(\.well-known\/|identity\/(authorize|token|keys|logout)\b)/

interface RunningServer {
  readonly db: Database
  readonly http: Server
  /** For the page, also where somebody else serves it */
  readonly environment: Partial<Environment>
  /**
   * Includes the routes of both hubs, not just those in ROUTES.
   */
  readonly routes: Routes
  stop(): Promise<void>
}

/** The data folder itself may have been there before, for every user of the machine to look into. */
function privateFolder({ dataFolder }: Settings, name: string): string {
  const folder = join(dataFolder, name)
  // With recursive, a folder that exists is no error. Its mode would then stay as it was, so it is
  // set separately below, on each start.
  mkdirSync(folder, { recursive: true })
  try {
    chmodSync(folder, 0o700)
  } catch {
    // Put back from a backup, or kept on another machine, it belongs to somebody else.
    console.warn(`Other users of this machine may be able to read ${folder}.`)
  }
  return folder
}

/**
 * Turns a failure to listen into the setting to change. A taken port and one that may not be
 * opened (EACCES, as with low ports on many systems) point to PORT; the rest, such as an address
 * this machine doesn't have, to HOST.
 */
function wrongPlace({ port }: Settings, failure: NodeJS.ErrnoException): Error {
  if (failure.code === 'EADDRINUSE')
    return new WrongSetting('PORT', `${port} is taken, perhaps by this program. Name another one.`)
  return new WrongSetting(failure.code === 'EACCES' ? 'PORT' : 'HOST', failure.message)
}

/**
 * Resolves only once the server listens. A file store that can't be opened, or a port or host that
 * can't be used, rejects with a WrongSetting that names the setting.
 */
export async function startServer(settings: Settings, databaseUrl: string): Promise<RunningServer> {
  // Needed with either kind of storage: files on their way in are kept on this machine, even if
  // they end up in an object store.
  const incoming = privateFolder(settings, 'incoming')
  const place = settings.filesUrl
    ? await openObjectStore(settings.filesUrl, incoming).catch((failure) => {
        throw new WrongSetting('FILES_URL', reasonOf(failure))
      })
    : createFolderPlace(privateFolder(settings, 'files'))
  const db = await openDatabase(databaseUrl)
  const work = await beginWork(db, databaseUrl)
  await moveAvatars(db, settings)
  await forgetMails(db, settings)
  // The same key goes to the tokens service and to the sign-in provider, so both must be given
  // this one and not make their own.
  const signingKey = makeSigningKey(settings)
  // A copy, so that the other fonts apply to the drawing program only.
  const drawingSettings = { ...settings, fallbackFonts: settings.drawingFonts }
  // A function and not a process, because two readers use it below: one for uploads with short
  // patience, one for conversions with four times as much.
  const startReading = () => startJobProcess(settings, settings.readingProgram)
  // Conversions take long, and nobody's upload waits for them.
  const uploads = createPdfReader(startReading, { share: 1, patience: 15_000 })
  const files = createFileStore(place, incoming, uploads.checkOpening, (hash) => announceBytes(db, hash))
  // Kept in a variable, since the markup writer uses it and stop has to end it.
  const modifiedNews = createModifiedNews(db)
  const services: Services = {
    db,
    settings,
    files,
    tokens: await createTokens(db, settings, signingKey),
    addresses: createFileAddresses(settings),
    pictures: createPagePictures(privateFolder(settings, 'pictures'), files, () =>
      startJobProcess(settings, settings.pictureProgram),
    ),
    converter: await createConverter(
      createPdfReader(startReading, { patience: 60_000 }),
      createPlotter(() => startJobProcess(drawingSettings, settings.drawingProgram)),
    ),
    writeMarkups: createMarkupWriter(db, modifiedNews),
  }

  const provider = createProvider(db, settings, signingKey)
  const app = new Hono<{ Bindings: HttpBindings }>()
  // Registered first, so it wraps everything below: what follows next() runs after the others have
  // made their answer, and that answer goes out only when forgetRest is done.
  app.use(async ({ env }, next) => {
    await next()
    await forgetRest(env.incoming)
  })
  // Files are packed already, and whoever downloads one wants to know how much of it is there.
  const pack = compress()
  app.use((context, next) => (context.req.path.startsWith('/files/') ? next() : pack(context, next)))
  // At most 65,536 bytes for each form. Like all middleware here, it has to be registered before
  // the routes it should guard.
  for (const form of FORMS) app.use(form, bodyLimit({ maxSize: 2 ** 16 }))
  // Without such origins, no CORS headers are sent at all. Placed ahead of the routes, it also
  // answers preflight requests, which would otherwise end at the catch-all below.
  if (settings.pageOrigins.length > 0) for (const path of SERVICES) app.use(path, allowPages(settings.pageOrigins))
  // From here on work goes on by itself. Each of these calls returns the function that ends it,
  // and stop has to call all three.
  const stopSweeping = sweepRegularly(db, files, services.pictures)
  const stopRequestingSyncs = requestSyncsRegularly(db)
  const stopDelivering = deliverRegularly(db, settings)
  const hub = createHub(db, settings, databaseUrl)
  const signing = createSigningHub(settings)
  const routes = { ...ROUTES, ...hub.routes, ...signing.routes }
  addRoutes(app, routes, services)
  app.route('/identity/sign-in', createSignInPages(db, settings, provider))
  // Must come after the routes, or it would hide them, and before the page, or an unknown service
  // address would get past it to what addPage serves.
  for (const path of SERVICES) app.all(path, () => notFound().toResponse())
  const environment = pageEnvironment(settings, services.converter.missing)
  addPage(app, settings, environment)

  const signIn = provider.callback()
  const answer = getRequestListener(app.fetch)
  // The headers are set on the raw response, before the two ways part, so answers of the sign-in
  // library carry them as well.
  const http = createHttpServer((incoming, outgoing) => {
    outgoing.setHeader(SERVER_WORD.name, SERVER_WORD.value)
    outgoing.setHeader(...work.header)
    // The pattern ends at a word boundary: /identity/token?a=1 goes to the library,
    // /identity/tokens doesn't. Neither does /identity/api/v1/token/anonymous, which is a route of
    // the app. What matches skips the app's middleware altogether.
    if (SIGN_IN.test(incoming.url ?? '')) void signIn(incoming, outgoing)
    else void answer(incoming, outgoing)
  })
  attachDoors(http, [hub.door, signing.door])
  // A large file may take longer than the five minutes that are usual.
  http.requestTimeout = 0
  // Proxies keep idle connections for up to 90 seconds: one that ends here first takes the request that is on its way with it.
  http.keepAliveTimeout = 100_000
  endSlowRequests(http)
  // Ends the sources of new work first, then the connections, then what still uses the database,
  // and the database last.
  async function stop(): Promise<void> {
    stopSweeping()
    stopRequestingSyncs()
    signing.stop()
    await hub.stop()
    // Otherwise close would wait for clients that are still connected, such as one in the middle
    // of a long download.
    http.closeAllConnections()
    // If the server never got to listen, close calls back with an error. Here that only resolves
    // the promise, so stop also works after a failed start.
    await new Promise((resolve) => http.close(resolve))
    await modifiedNews.stop()
    await stopDelivering()
    await work.end()
    await db.destroy()
  }
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(settings.port, settings.host, resolve)
  }).catch(async (failure) => {
    // By now the regular work and the database connections are running and would keep the process
    // alive, so they are ended before the failure is passed on.
    await stop()
    throw wrongPlace(settings, failure)
  })
  return { db, http, environment, routes, stop }
}
