import { wordsOf } from '@/core/values/text'

/** Says which setting is wrong, and never what it holds: that may be a password. */
export class WrongSetting extends Error {
  constructor(name: string, what: string) {
    super(`${name}: ${what}`)
  }
}

const THIS_MACHINE = new Set(['localhost', '127.0.0.1', '[::1]'])

export const isOnThisMachine = (address: string): boolean => THIS_MACHINE.has(new URL(address).hostname)

const isAddress =
  (...kinds: readonly string[]) =>
  (text: string) =>
    URL.canParse(text) && kinds.includes(new URL(text).protocol.slice(0, -1))

/** A sign of the password that ends the host's part leaves the rest of it, and the @, behind. */
function hasSoundPassword(text: string): boolean {
  const { pathname, hash } = new URL(text)
  return !/[@#]/.test(pathname + hash)
}

function isFileStore(text: string): boolean {
  if (!isAddress('s3', 's3+http')(text) || !hasSoundPassword(text)) return false
  const { username, password, host } = new URL(text)
  // Half a sign, such as "%2": databases and mail servers take it as it is.
  return Boolean(username && password && host) && !/%(?![\da-f]{2})/i.test(username + password)
}

/** Sockets are named by their folder. Where one is named behind the ?, there is no host. */
const isDatabase = (text: string) => {
  const whole = text.replace('@/', '@localhost/')
  return /^(\/|socket:)/.test(text) || (isAddress('postgres', 'postgresql')(whole) && hasSoundPassword(whole))
}

const isSite = (text: string) => /^[a-z][\w+.-]*:\/\/[^/?#\s,]+\/*$/i.test(text)
/** Also any site, and pages without one, such as files */
const isOrigin = (text: string) => text === '*' || text === 'null' || isSite(text)
const isHost = (text: string) => /^[^\s/@,]+$/.test(text)
const isWebAddress = isAddress('http', 'https')
/** Also on this site, and one that begins a mail or a call */
const isLink = (text: string) => /^(\/|[a-z]+:)/i.test(text)
const isMailAddress = (text: string) => /[^\s<]@[^\s>]/.test(text)
const areAll = (isRight: (word: string) => boolean) => (text: string) => wordsOf(text).every(isRight)

const ENCODED = 'signs such as / # % in names and passwords are written %2F %23 %25'
const SITES = 'it takes sites such as https://firm.example, parted by blanks'
const LINK = 'it takes an address such as https://firm.example/page'
const MAIL_ADDRESS = 'it takes an address such as office@firm.example'

/** What is right, and how to say it to whoever wrote something else. The others may hold anything. */
const RULES: Readonly<Record<string, readonly [isRight: (text: string) => boolean, what: string]>> = {
  PORT: [(text) => /^\d{1,5}$/.test(text) && Number(text) < 2 ** 16, 'it takes a number up to 65535'],
  HOST: [isHost, 'it takes a name or number of this machine, such as 0.0.0.0 for all'],
  PUBLIC_URL: [
    (text) => isWebAddress(text) && isSite(text),
    'it takes a whole site such as https://pdf.firm.example, without a path',
  ],
  BEHIND_PROXY: [(text) => /^(0|1|true|false|yes|no|on|off)$/i.test(text), 'it takes 1 or 0'],
  PAGE_ORIGINS: [areAll(isOrigin), SITES],
  DATABASE_URL: [isDatabase, `it takes an address such as postgres://NAME:PASSWORD@host/database; ${ENCODED}`],
  FILES_URL: [isFileStore, `it takes an address such as s3://KEY:SECRET@host/bucket; ${ENCODED}`],
  SMTP_URL: [
    (text) => isAddress('smtp', 'smtps')(text) && hasSoundPassword(text),
    `it takes an address such as smtp://NAME:PASSWORD@host:587; ${ENCODED}`,
  ],
  MAIL_FROM: [isMailAddress, MAIL_ADDRESS],
  FEEDBACK_ADDRESS: [isMailAddress, MAIL_ADDRESS],
  FILE_LOADER_ORIGINS: [areAll(isOrigin), SITES],
  INTRO_VIDEO_URL: [isLink, LINK],
  INTEGRATION_SERVICE: [isWebAddress, LINK],
  REDIRECT_HOSTS: [areAll(isHost), 'it takes hosts such as firm.example, without https://, parted by blanks'],
  ADD_ON_ORIGINS: [areAll(isOrigin), SITES],
  STAFF_EMAIL_DOMAIN: [isHost, 'it takes what follows the @, such as firm.example'],
  SUPPORT_URL: [isLink, LINK],
  TERMS_URL: [isLink, LINK],
}

/** An empty setting is none: forms and files of settings often name them all. */
export function checkSettings(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const given = Object.fromEntries(Object.entries(environment).filter(([, text]) => text?.trim()))
  for (const [name, [isRight, what]] of Object.entries(RULES)) {
    const text = given[name]?.trim()
    if (text === undefined) continue
    if (!isRight(text)) throw new WrongSetting(name, what)
    given[name] = text
  }
  return given
}

/** The reason of a connection that failed at several addresses, or inside a call, lies deeper. */
export function reasonOf(failure: unknown): string {
  if (failure instanceof AggregateError && failure.errors.length > 0) return reasonOf(failure.errors[0])
  if (!(failure instanceof Error)) return String(failure)
  return failure.cause ? reasonOf(failure.cause) : failure.message
}
