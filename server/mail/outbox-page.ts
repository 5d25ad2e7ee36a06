import { html } from 'hono/html'
import { forEverybody, type Routes } from '../http/call'
import { notFound } from '../http/failures'
import { answerPage } from '../identity/page-frame'
import { isOnThisMachine } from '../setting-rules'
import { hasOutbox } from './mails'

const THIS_MACHINE = new Set(['127.0.0.1', '::1', '::ffff:127.0.0.1'])
/** Something on this machine may pass on what comes from elsewhere. */
const FORWARDED = ['forwarded', 'x-forwarded-for', 'x-forwarded-host', 'x-forwarded-proto', 'x-real-ip', 'via']

const withLinks = (text: string) =>
  text.split(/(https?:\/\/\S+)/).map((part) => (/^https?:/.test(part) ? html`<a href="${part}">${part}</a>` : part))

/** What would have been mailed, for whoever sits at this machine: mails hold links that open documents. */
export const outboxRoutes: Routes = {
  'GET /outbox': forEverybody(async ({ db, address, settings, request }) => {
    const isForwarded = FORWARDED.some((name) => request.headers.has(name))
    // A page from elsewhere can have its own name lead to this machine, and would read along in the browser here.
    const isHere = THIS_MACHINE.has(address) && isOnThisMachine(request.url) && !isForwarded
    if (!hasOutbox(settings) || !isHere) throw notFound()
    const mails = await db.selectFrom('mails').selectAll().orderBy('id', 'desc').limit(50).execute()
    const list = mails.map(
      ({ recipient, subject, text, created }) =>
        html`<article>
          <h2>${subject}</h2>
          <p>To ${recipient}, ${created.toLocaleString('en', { dateStyle: 'medium', timeStyle: 'short' })}</p>
          <p style="white-space: pre-wrap; overflow-wrap: anywhere">${withLinks(text)}</p>
        </article>`,
    )
    return answerPage('Outbox', html`<h1>Outbox</h1>${mails.length > 0 ? list : html`<p>No mails yet.</p>`}`)
  }),
}
