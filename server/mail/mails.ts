import { createTransport } from 'nodemailer'
import type { Queries } from '../database/database'
import { cleanText } from '../database/json'
import type { Settings } from '../settings'

interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

/** Every mail lies in the outbox; with a mail server in the settings it also goes out. */
export async function sendMail(db: Queries, settings: Settings, { to, subject, text }: Mail): Promise<void> {
  const mail = { subject: cleanText(subject).replace(/\s+/g, ' '), text: cleanText(text) }
  await db
    .insertInto('mails')
    .values({ recipient: to, ...mail })
    .execute()
  if (!settings.smtpUrl) return
  // Nobody waits for a mail server; what it refuses can be read in the outbox.
  void createTransport(settings.smtpUrl)
    .sendMail({ from: settings.mailFrom, to, ...mail })
    .catch((failure: Error) => console.error('A mail was not sent:', failure.message))
}
