import { html } from 'hono/html'
import { sql } from 'kysely'
import { recordAccountEvent } from '../documents/events'
import { type AccountCall, forEverybody, type Routes } from '../http/call'
import { createLimit } from '../http/limits'
import { sendMail } from '../mail/mails'
import { isDuplicate } from './accounts'
import { answerPage } from './page-frame'
import { hashSecret, newSecret } from './secrets'

const WEEK = 7 * 24 * 3_600_000
const mails = createLimit(20, 24 * 3600)

type ConfirmedAddress = 'email' | 'secondaryEmail'

/** An address holds only once its owner has opened the link that goes there. */
export async function mailConfirmation(
  { db, caller, settings }: AccountCall,
  address: string,
  what: ConfirmedAddress,
): Promise<void> {
  mails.take(caller.id)
  const token = newSecret()
  const expires = new Date(Date.now() + WEEK)
  await db
    .insertInto('tickets')
    .values({ token_hash: hashSecret(token), kind: 'e-mail', user_id: caller.id, email: `${what} ${address}`, expires })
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

export const confirmationRoutes: Routes = {
  'GET /identity/confirm/:token': forEverybody(async ({ db, params, settings }) => {
    const ticket = await db
      .deleteFrom('tickets')
      .where('token_hash', '=', hashSecret(params.token ?? ''))
      .where('kind', '=', 'e-mail')
      .where('expires', '>', sql<Date>`now()`)
      .returning(['user_id', 'email'])
      .executeTakeFirst()
    const [what, address = ''] = ticket?.email?.split(' ') ?? []
    const userId = ticket?.user_id
    if (!userId) return refuse('This link was used before, or it has expired. Your profile says which addresses hold.')
    try {
      await db.transaction().execute(async (transaction) => {
        const users = transaction.updateTable('users').where('id', '=', userId)
        if (what === 'email') await users.set({ email: address }).execute()
        // Another address may have been typed since.
        else await users.set({ secondary_email_confirmed: true }).where('secondary_email', '=', address).execute()
        const changed = what === 'email' ? { email: address } : { secondaryEmailConfirmed: true }
        await recordAccountEvent(transaction, userId, { actionPerformed: 'ProfileChanged', ...changed })
      })
    } catch (failure) {
      if (!isDuplicate(failure)) throw failure
      return refuse('Another account has this address by now. You sign in with yours as before.')
    }
    return new Response(null, {
      status: 303,
      headers: { Location: `${settings.publicUrl}/redirects/email-verification-complete` },
    })
  }),
}
