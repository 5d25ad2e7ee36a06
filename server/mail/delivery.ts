import { setTimeout as delay } from 'node:timers/promises'
import { type Selectable, sql } from 'kysely'
import { createTransport } from 'nodemailer'
import type { Database } from '../database/database'
import type { WaitingMailsTable } from '../database/tables'
import { createSeal } from '../identity/secrets'
import { isOnThisMachine } from '../setting-rules'
import type { Settings } from '../settings'

export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

/** In minutes. Many mail servers take the mails of strangers only when they come again. */
const WAITS = [1, 5, 30]
/** Longer than any try: whose time is up belongs to a process that has ended, and another one goes on with it. */
const LONGEST_TRY = 15
const LOOK_EVERY = 10_000
/** For mails that are being handed over when the server ends: they would go twice. */
const LAST_MOMENT = 5_000

const inMinutes = (minutes: number) => sql<Date>`now() + make_interval(mins => ${minutes})`

const sealOf = (settings: Settings) => createSeal(settings.key('mails'))

/** Nobody can know the certificate of a mail server on this machine, nor come between. */
const openTransport = (url: string) =>
  createTransport({ url, ...(isOnThisMachine(url) && { tls: { rejectUnauthorized: false } }) })

/** Whoever reads the log has no part in what people send each other, nor in links that open documents. */
const forLog = (text: string, { publicUrl }: Settings) =>
  text
    .replace(/[^\s<>"'@]+@/g, '…@')
    .split(/(\s+)/)
    .map((word) => (word.includes(publicUrl) ? '…' : word))
    .join('')

type WaitingMail = Pick<Selectable<WaitingMailsTable>, 'id' | 'sealed' | 'tries'>

async function tryToSend(db: Database, settings: Settings, { id, sealed, tries }: WaitingMail): Promise<void> {
  const mail = JSON.parse(sealOf(settings).open(sealed)) as Mail
  const failure = await openTransport(settings.smtpUrl ?? '')
    .sendMail({ from: settings.mailFrom, ...mail })
    .then(
      () => undefined,
      (failure: Error & { code?: string; command?: string; responseCode?: number }) => failure,
    )
  // A password that is wrong or missing and a sender that may not write are ours, and may be mended meanwhile.
  const isOurs = failure?.code === 'EAUTH' || failure?.command === 'MAIL FROM'
  const isRefused = !isOurs && (failure?.responseCode ?? 0) >= 500
  const wait = failure && !isRefused ? WAITS[tries] : undefined
  if (failure) {
    const next = wait ? `It is tried again in ${wait} min.` : 'It is given up.'
    console.warn(`${forLog(`A mail to ${mail.to} was not taken: ${failure.message}`, settings)}\n${next}`)
  }
  if (wait)
    await db
      .updateTable('waiting_mails')
      .set({ tries: tries + 1, next_try: inMinutes(wait) })
      .where('id', '=', id)
      .execute()
  else await db.deleteFrom('waiting_mails').where('id', '=', id).execute()
}

const underWay = new Set<Promise<void>>()

function begin(db: Database, settings: Settings, mail: WaitingMail): void {
  const sending = tryToSend(db, settings, mail)
    .catch((failure: Error) => console.error('A mail was not sent:', failure.message))
    .finally(() => underWay.delete(sending))
  underWay.add(sending)
}

/** Nobody waits for a mail server. What it doesn't take stays here meanwhile, sealed, for it may open accounts. */
export async function deliver(db: Database, settings: Settings, mail: Mail): Promise<void> {
  const kept = await db
    .insertInto('waiting_mails')
    .values({ sealed: sealOf(settings).seal(JSON.stringify(mail)), next_try: inMinutes(LONGEST_TRY) })
    .returningAll()
    .executeTakeFirstOrThrow()
  begin(db, settings, kept)
}

/** Of all processes beside this database, one takes each mail whose time has come. */
async function deliverWaiting(db: Database, settings: Settings): Promise<void> {
  const { rows } = await sql<WaitingMail>`
    update waiting_mails set next_try = ${inMinutes(LONGEST_TRY)} where id in (
      select id from waiting_mails where next_try < now() order by next_try limit 10 for update skip locked
    ) returning id, sealed, tries`.execute(db)
  for (const mail of rows) begin(db, settings, mail)
}

export function deliverRegularly(db: Database, settings: Settings): () => Promise<void> {
  if (!settings.smtpUrl) return async () => undefined
  const run = () =>
    void deliverWaiting(db, settings).catch((failure: Error) => console.error('Mails have to wait:', failure.message))
  run()
  const timer = setInterval(run, LOOK_EVERY)
  timer.unref()
  return async () => {
    clearInterval(timer)
    await Promise.race([Promise.all(underWay), delay(LAST_MOMENT, undefined, { ref: false })])
  }
}

/** A wrong setting is told to whoever starts the server, not found by the first who waits for a mail. */
export async function tryMailServer({ smtpUrl }: Settings): Promise<void> {
  if (!smtpUrl) return
  const transport = openTransport(smtpUrl)
  await transport
    .verify()
    .catch((failure: Error) => console.warn(`SMTP_URL: no mails can be sent for now: ${failure.message}`))
  transport.close()
}
