import type { Database } from '../database/database'
import { cleanText } from '../database/json'
import { isOnThisMachine } from '../setting-rules'
import type { Settings } from '../settings'
import { deliver, type Mail } from './delivery'

/**
 * Whoever tries the application on their own machine reads there what would have been mailed. Behind a proxy, nobody can
 * tell who sits at this machine.
 */
export const hasOutbox = ({ smtpUrl, publicUrl, isBehindProxy }: Settings): boolean =>
  !smtpUrl && !isBehindProxy && publicUrl.startsWith('http:') && isOnThisMachine(publicUrl)

/** Mails hold links that open accounts and documents: none is kept where nobody reads it. */
export async function sendMail(db: Database, settings: Settings, { to, subject, text }: Mail): Promise<void> {
  const mail = { subject: cleanText(subject).replace(/\s+/g, ' '), text: cleanText(text) }
  if (hasOutbox(settings)) {
    await db
      .insertInto('mails')
      .values({ recipient: to, ...mail })
      .execute()
  } else if (settings.smtpUrl) {
    await deliver(db, settings, { to, ...mail })
  } else {
    // Whoever runs the server can still hand it over.
    console.warn(`There is no mail server (SMTP_URL) for this mail to ${to}:\n${mail.subject}\n${mail.text}\n`)
  }
}

/** Those of a time before there was a mail server */
export async function forgetMails(db: Database, settings: Settings): Promise<void> {
  if (!hasOutbox(settings)) await db.deleteFrom('mails').execute()
}
