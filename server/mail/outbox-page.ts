import { html } from 'hono/html'
import { forEverybody, type Routes } from '../http/call'
import { notFound } from '../http/failures'
import { answerPage } from '../identity/page-frame'

const THIS_MACHINE = new Set(['127.0.0.1', '::1', '::ffff:127.0.0.1'])

const withLinks = (text: string) =>
  text.split(/(https?:\/\/\S+)/).map((part) => (/^https?:/.test(part) ? html`<a href="${part}">${part}</a>` : part))

/** What would have been mailed, for whoever sits at this machine: mails hold links that open documents. */
export const outboxRoutes: Routes = {
  'GET /outbox': forEverybody(async ({ db, address, settings }) => {
    if (!THIS_MACHINE.has(address) || settings.smtpUrl) throw notFound()
    const mails = await db.selectFrom('mails').selectAll().orderBy('id', 'desc').limit(50).execute()
    const list = mails.map(
      ({ recipient, subject, text, created }) =>
        html`<article>
          <h2>${subject}</h2>
          <p>To ${recipient}, ${created.toLocaleString('en')}</p>
          <p style="white-space: pre-wrap; overflow-wrap: anywhere">${withLinks(text)}</p>
        </article>`,
    )
    return answerPage('Outbox', html`<h1>Outbox</h1>${mails.length > 0 ? list : html`<p>No mails yet.</p>`}`)
  }),
}
