import { html } from 'hono/html'
import { sql } from 'kysely'
import type { Database, Queries } from '../database/database'
import { recordAccountEvent } from '../documents/events'
import { type Call, forEverybody, type Routes } from '../http/call'
import { createLimit } from '../http/limits'
import { sendMail } from '../mail/mails'
import { isDuplicate } from './accounts'
import { answerPage } from './page-frame'
import { hashSecret, newSecret } from './secrets'

const WEEK = 7 * 24 * 3_600_000
const mails = createLimit(20, 24 * 3600)

/** The address of a new account opens it at once; what is given to that address waits. */
type ConfirmedAddress = 'registered' | 'email' | 'secondaryEmail'

/** An address holds only once its owner has opened the link that goes there. */
export async function mailConfirmation(
  { db, settings }: Pick<Call, 'db' | 'settings'>,
  userId: string,
  address: string,
  what: ConfirmedAddress,
): Promise<void> {
  mails.take(userId)
  const token = newSecret()
  const expires = new Date(Date.now() + WEEK)
  await db
    .insertInto('tickets')
    .values({ token_hash: hashSecret(token), kind: 'e-mail', user_id: userId, email: `${what} ${address}`, expires })
    .execute()
  await sendMail(db, settings, {
    to: address,
    subject: 'Confirm your e-mail address',
    text: `Please confirm that this address is yours:\n\n${settings.publicUrl}/identity/confirm/${token}\n\nIf you didn't ask for this, there is nothing to do.`,
  })
}

const refuse = (reason: string): Promise<Response> =>
  answerPage(
    'Confirm your address',
    html`<h1>Not confirmed</h1>
      <p>${reason}</p>
      <p class="end"><a href="/">Go to Quillory PDF</a></p>`,
    400,
  )

/** Carries out what a link is for, once. */
async function confirm(queries: Queries, userId: string, what: ConfirmedAddress, address: string): Promise<void> {
  const users = queries.updateTable('users').where('id', '=', userId)
  const changes = {
    email: () => users.set({ email: address, email_confirmed: true }),
    // Another address may hold since, or have been typed.
    registered: () => users.set({ email_confirmed: true }).where('email', '=', address),
    secondaryEmail: () => users.set({ secondary_email_confirmed: true }).where('secondary_email', '=', address),
  }
  await changes[what]().execute()
  // Links for a new password went to the address before.
  if (what === 'email')
    await queries.deleteFrom('tickets').where('user_id', '=', userId).where('kind', '=', 'password').execute()
  const changed = { email: { email: address }, registered: {}, secondaryEmail: { secondaryEmailConfirmed: true } }
  await recordAccountEvent(queries, userId, { actionPerformed: 'ProfileChanged', ...changed[what] })
}

/** The address that is confirmed now, if it is. */
const openLink = (db: Database, token: string): Promise<string | undefined> =>
  db.transaction().execute(async (transaction) => {
    const ticket = await transaction
      .selectFrom('tickets')
      .select(['token_hash', 'user_id', 'email', 'used_by'])
      .where('token_hash', '=', hashSecret(token))
      .where('kind', '=', 'e-mail')
      .where('expires', '>', sql<Date>`now()`)
      .forUpdate()
      .executeTakeFirst()
    const [what, address = ''] = ticket?.email?.split(' ') ?? []
    const userId = ticket?.user_id
    if (!userId) return undefined
    // It stays: programs that look through mails open links before people do.
    if (!ticket.used_by) {
      const used = transaction.updateTable('tickets').set({ used_by: userId })
      await used.where('token_hash', '=', ticket.token_hash).execute()
      await confirm(transaction, userId, what as ConfirmedAddress, address)
    }
    const user = await transaction.selectFrom('users').selectAll().where('id', '=', userId).executeTakeFirstOrThrow()
    const holds =
      (user.email_confirmed && user.email === address) ||
      (user.secondary_email_confirmed && user.secondary_email === address)
    return holds ? address : undefined
  })

export const confirmationRoutes: Routes = {
  'GET /identity/confirm/:token': forEverybody(async ({ db, params }) => {
    try {
      const address = await openLink(db, params.token ?? '')
      if (!address)
        return refuse('This link was used before, or it has expired. Your profile says which addresses hold.')
      // Whoever opens a mail elsewhere isn't signed in there, and needn't be.
      return answerPage(
        'Address confirmed',
        html`<h1>Your address is confirmed</h1>
          <p>${address} is yours now.</p>
          <p class="end"><a href="/redirects/email-verification-complete">Go to Quillory PDF</a></p>`,
      )
    } catch (failure) {
      if (!isDuplicate(failure)) throw failure
      return refuse('Another account has this address by now. You sign in with yours as before.')
    }
  }),
}
