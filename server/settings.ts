import { createHash, hkdfSync, randomBytes } from 'node:crypto'
import { accessSync, constants, mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { DriveId } from '@/core/platform/drive-addresses'
import { FALLBACK_FONT_FILES } from '@/core/text/fallback-font-files'
import { wordsOf } from '@/core/values/text'
import { keepSecret } from './identity/secrets'
import { checkSettings, isOnThisMachine, reasonOf, WrongSetting } from './setting-rules'

/** Every setting of the server, read once at its start */
export interface Settings {
  readonly port: number
  readonly host: string
  /** How browsers reach this server, without a slash at its end */
  readonly publicUrl: string
  /** Something in front of this server takes the connections, and says whose they are. */
  readonly isBehindProxy: boolean
  /** Where else the page is served: it may call from there, too. */
  readonly pageOrigins: readonly string[]
  /** Database, files, key and mails, where nothing else is named for them */
  readonly dataFolder: string
  readonly databaseUrl: string | undefined
  /** An object store for the bytes of all files */
  readonly filesUrl: string | undefined
  readonly smtpUrl: string | undefined
  readonly mailFrom: string
  /** Reads what users have to say */
  readonly feedbackAddress: string
  /** The built page */
  readonly pageFolder: string
  /** Runs the next three in a process of their own */
  readonly jobProgram: string
  /** Draws pictures of pages */
  readonly pictureProgram: string
  /** Reads PDFs that are sent or converted */
  readonly readingProgram: string
  /** Makes PDFs of drawings */
  readonly drawingProgram: string
  /** The WebAssembly of the PDF engine */
  readonly engineFile: string
  /** For texts whose own font is missing in the file */
  readonly fallbackFonts: readonly string[]
  /** For all that people write on drawings */
  readonly drawingFonts: readonly string[]
  /** The application's typeface, for the server's own pages */
  readonly fontFile: string
  readonly clientId: string
  /** Of other pages, as the page's own settings of these names */
  readonly fileLoaderOrigins: string
  readonly integrationService: string
  readonly introVideoUrl: string
  readonly redirectHosts: string
  readonly addOnOrigins: string
  readonly staffEmailDomain: string
  readonly supportUrl: string
  readonly termsUrl: string
  /** By which the drives know this application; those without aren't offered. */
  readonly gapiClientId: string
  /** For the public list of fonts; without it there is Noto Sans alone. */
  readonly googleFontsApiKey: string
  readonly onedriveClientId: string
  readonly dropboxClientId: string
  readonly driveAddresses: string
  readonly driveSecrets: Readonly<Record<DriveId, string>>
  /** A key of its own for each purpose, so that none opens what another one protects */
  readonly key: (purpose: string) => Buffer
}

const withoutSlash = (address: string) => address.replace(/\/+$/, '')
/** Browsers name a site without one. */
const sitesOf = (text: string | undefined) => wordsOf(text).map(withoutSlash)

function readMasterKey(folder: string, given: string | undefined): Buffer {
  if (given) return createHash('sha256').update(given).digest()
  return keepSecret(join(folder, 'key'), () => randomBytes(32))
}

/** Names the application towards the sign-in: a public client, so it is no secret. */
const CLIENT_ID = '7c1f6e0b9a6d4e7f8a52d0c3b1e4f697'

function openFolder(dataFolder: string, secretKey: string | undefined): Buffer {
  try {
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
    accessSync(dataFolder, constants.W_OK)
    return readMasterKey(dataFolder, secretKey)
  } catch (failure) {
    throw new WrongSetting('DATA_FOLDER', reasonOf(failure))
  }
}

export function readSettings(given: NodeJS.ProcessEnv): Settings {
  const environment = checkSettings(given)
  const port = Number(environment.PORT ?? 4173)
  const dataFolder = resolve(environment.DATA_FOLDER ?? 'data')
  const master = openFolder(dataFolder, environment.SECRET_KEY)
  const mailFrom = environment.MAIL_FROM ?? 'Quillory PDF <no-reply@localhost>'
  const fallbackFonts = Object.keys(FALLBACK_FONT_FILES).map((path) => resolve(path.replace(/^.*(?=node_modules)/, '')))
  return {
    port,
    host: environment.HOST ?? 'localhost',
    publicUrl: withoutSlash(environment.PUBLIC_URL ?? `http://localhost:${port}`),
    isBehindProxy: /^(1|true|yes|on)$/i.test(environment.BEHIND_PROXY ?? ''),
    pageOrigins: sitesOf(environment.PAGE_ORIGINS),
    dataFolder,
    databaseUrl: environment.DATABASE_URL,
    filesUrl: environment.FILES_URL,
    smtpUrl: environment.SMTP_URL,
    mailFrom,
    feedbackAddress: environment.FEEDBACK_ADDRESS ?? mailFrom,
    pageFolder: resolve(environment.PAGE_FOLDER ?? 'dist'),
    jobProgram: resolve('build/server/job-program.js'),
    pictureProgram: resolve('build/server/picture-worker.js'),
    readingProgram: resolve('build/server/reading-worker.js'),
    drawingProgram: resolve('build/server/drawing-worker.js'),
    fontFile: resolve('src/ui/style/fonts/inter.woff2'),
    engineFile: resolve('src/engine/interruptible-pdfium.wasm'),
    fallbackFonts,
    drawingFonts: [...fallbackFonts, resolve('node_modules/@embedpdf/fonts-arabic/fonts/NotoNaskhArabic-Regular.ttf')],
    clientId: environment.CLIENT_ID ?? CLIENT_ID,
    fileLoaderOrigins: sitesOf(environment.FILE_LOADER_ORIGINS).join(' '),
    integrationService: environment.INTEGRATION_SERVICE ?? '',
    introVideoUrl: environment.INTRO_VIDEO_URL ?? '',
    redirectHosts: environment.REDIRECT_HOSTS ?? '',
    addOnOrigins: sitesOf(environment.ADD_ON_ORIGINS).join(' '),
    staffEmailDomain: environment.STAFF_EMAIL_DOMAIN ?? '',
    supportUrl: environment.SUPPORT_URL ?? '',
    termsUrl: environment.TERMS_URL ?? '',
    gapiClientId: environment.GOOGLE_DRIVE_CLIENT_ID ?? '',
    googleFontsApiKey: environment.GOOGLE_FONTS_API_KEY ?? '',
    onedriveClientId: environment.ONEDRIVE_CLIENT_ID ?? '',
    dropboxClientId: environment.DROPBOX_CLIENT_ID ?? '',
    driveAddresses: environment.DRIVE_ADDRESSES ?? '',
    driveSecrets: {
      googledrive: environment.GOOGLE_DRIVE_SECRET ?? '',
      onedrive: environment.ONEDRIVE_SECRET ?? '',
      dropbox: environment.DROPBOX_SECRET ?? '',
    },
    key: (purpose) => Buffer.from(hkdfSync('sha256', master, '', `quillory ${purpose}`, 32)),
  }
}

/** What works only in part, in words for whoever starts the server */
export function findDoubts({ publicUrl, isBehindProxy, smtpUrl, mailFrom, ...settings }: Settings): string[] {
  const drives = [
    ['GOOGLE_DRIVE', settings.gapiClientId, settings.driveSecrets.googledrive],
    ['ONEDRIVE', settings.onedriveClientId, settings.driveSecrets.onedrive],
    ['DROPBOX', settings.dropboxClientId, settings.driveSecrets.dropbox],
  ] as const
  const isOpen = publicUrl.startsWith('http:') && !isOnThisMachine(publicUrl)
  return [
    ...(isOpen ? ['PUBLIC_URL: browsers need https here. Without it, nobody can sign in.'] : []),
    // Encrypted connections end at a proxy: without its word, all people would count as one.
    ...(publicUrl.startsWith('https:') && !isBehindProxy
      ? ['BEHIND_PROXY: set it to 1 if a proxy sends X-Forwarded-For. Attempts are limited by address.']
      : []),
    ...(smtpUrl && mailFrom.includes('@localhost')
      ? ['MAIL_FROM: name an address of your own. Most mail servers refuse mails from localhost.']
      : []),
    ...drives.flatMap(([name, id, secret]) =>
      Boolean(id) === Boolean(secret) ? [] : [`${name}_${id ? 'SECRET' : 'CLIENT_ID'}: it is missing.`],
    ),
  ]
}
