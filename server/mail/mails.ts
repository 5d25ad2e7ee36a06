import { createTransport } from 'nodemailer'
import type { Database, Queries } from '../database/database'
import { cleanText } from '../database/json'
import type { Settings } from '../settings'

interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

const THIS_MACHINE = new Set(['localhost', '127.0.0.1', '[::1]'])

export const isOnThisMachine = (address: string): boolean => THIS_MACHINE.has(new URL(address).hostname)

/**
 * Whoever tries the application on their own machine reads there what would have been mailed. Behind a proxy, nobody can
 * tell who sits at this machine.
 */
export const hasOutbox = ({ smtpUrl, publicUrl, isBehindProxy }: Settings): boolean =>
  !smtpUrl && !isBehindProxy && publicUrl.startsWith('http:') && isOnThisMachine(publicUrl)

/** Mails hold links that open accounts and documents: none is kept where nobody reads it. */
export async function sendMail(db: Queries, settings: Settings, { to, subject, text }: Mail): Promise<void> {
  const mail = { subject: cleanText(subject).replace(/\s+/g, ' '), text: cleanText(text) }
  if (hasOutbox(settings)) {
    await db
      .insertInto('mails')
      .values({ recipient: to, ...mail })
      .execute()
  } else if (settings.smtpUrl) {
    // Nobody waits for a mail server.
    void createTransport(settings.smtpUrl)
      .sendMail({ from: settings.mailFrom, to, ...mail })
      .catch((failure: Error) => console.error(`A mail to ${to} was not sent:`, failure.message))
  } else {
    // Whoever runs the server can still hand it over.
    console.warn(`There is no mail server (SMTP_URL) for this mail to ${to}:\n${mail.subject}\n${mail.text}\n`)
  }
}

/** Those of a time before there was a mail server */
export async function forgetMails(db: Database, settings: Settings): Promise<void> {
  if (!hasOutbox(settings)) await db.deleteFrom('mails').execute()
}
