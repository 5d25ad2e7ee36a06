import { html } from 'hono/html'
import { sql } from 'kysely'
import type { Queries } from '../database/database'
import { recordAccountEvent } from '../documents/events'
import { type Call, type Routes, withoutToken } from '../http/call'
import { createLimit } from '../http/limits'
import { sendMail } from '../mail/mails'
import { changeAccount } from './account-changes'
import { failureText, isDuplicate, requirePassword } from './accounts'
import { answerPage, failureLine, field, readForm } from './page-frame'
import { hashSecret, newSecret } from './secrets'

const WEEK = 7 * 24 * 3_600_000
const mails = createLimit(20, 24 * 3600)

/** The address of a new account opens it at once; what is given to that address waits. */
type ConfirmedAddress = 'registered' | 'email' | 'secondaryEmail'

/** Links that wait in other mailboxes: an address may have been typed wrong. Those to this one stay. */
export const forgetLinks = (db: Queries, userId: string, what: ConfirmedAddress, address: string) =>
  db
    .deleteFrom('tickets')
    .where('user_id', '=', userId)
    .where('kind', '=', 'e-mail')
    .where('email', 'like', `${what} %`)
    .where('email', '!=', `${what} ${address}`)
    .where('used_by', 'is', null)
    .execute()

/** An address holds only once its owner has opened the link that goes there. */
export async function mailConfirmation(
  { db, settings }: Pick<Call, 'db' | 'settings'>,
  userId: string,
  address: string,
  what: ConfirmedAddress,
): Promise<void> {
  mails.take(userId)
  const token = newSecret()
  const ticket = {
    token_hash: hashSecret(token),
    kind: 'e-mail',
    user_id: userId,
    email: `${what} ${address}`,
  } as const
  await changeAccount(db, userId, async (transaction) => {
    await forgetLinks(transaction, userId, what, address)
    await transaction
      .insertInto('tickets')
      .values({ ...ticket, expires: new Date(Date.now() + WEEK) })
      .execute()
  })
  await sendMail(db, settings, {
    to: address,
    subject: 'Confirm your e-mail address',
    text: `Please confirm that this address is yours:\n\n${settings.publicUrl}/identity/confirm/${token}\n\nIf you didn't ask for this, there is nothing to do.`,
  })
}

const TITLE = 'Confirm your address'

const refuse = (reason: string): Promise<Response> =>
  answerPage(
    TITLE,
    html`<h1>Not confirmed</h1>
      <p>${reason}</p>
      <p class="end"><a href="/">Go to Quillory PDF</a></p>`,
    400,
  )

/** Whoever has the address that an account signs in with has the account: a mail that went astray must not be enough. */
const ask = (what: string, address: string, failure?: string): Promise<Response> =>
  answerPage(
    TITLE,
    html`<h1>Is this address yours?</h1>
      <p>Somebody has entered ${address} in Quillory PDF. If it wasn’t you, just close this page.</p>
      <form method="post">
        ${what === 'email' ? field('password', 'Your password', 'password', 'current-password') : ''}
        ${failureLine(failure)}
        <button>Yes, confirm it</button>
      </form>`,
    failure ? 400 : 200,
  )

// Whoever opens a mail elsewhere isn't signed in there, and needn't be.
const welcome = (address: string): Promise<Response> =>
  answerPage(
    'Address confirmed',
    html`<h1>Your address is confirmed</h1>
      <p>${address} is yours now.</p>
      <p class="end"><a href="/redirects/email-verification-complete">Go to Quillory PDF</a></p>`,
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

const isLink = (token: string) =>
  sql<boolean>`token_hash = ${hashSecret(token)} and kind = 'e-mail' and expires > now()`

const findLink = ({ db, params }: Call) =>
  db
    .selectFrom('tickets')
    .innerJoin('users', 'users.id', 'user_id')
    .select(['tickets.email as purpose', 'used_by', 'users.email', 'email_confirmed'])
    .select(['secondary_email', 'secondary_email_confirmed'])
    .where(isLink(params.token ?? ''))
    .executeTakeFirst()

export const confirmationRoutes: Routes = {
  // Programs that look through mails open every link: only the button confirms.
  'GET /identity/confirm/:token': withoutToken(async (call) => {
    const link = await findLink(call)
    const [what, address = ''] = link?.purpose?.split(' ') ?? []
    const confirmed =
      what === 'secondaryEmail'
        ? link?.secondary_email_confirmed && link.secondary_email
        : link?.email_confirmed && link.email
    if (link && confirmed === address) return welcome(address)
    if (link && !link.used_by) return ask(what ?? '', address)
    return refuse('This link was used before, or it has expired. Your profile says which addresses hold.')
  }),
  'POST /identity/confirm/:token': withoutToken(async (call) => {
    const { db } = call
    const { token = '' } = call.params
    const link = await findLink(call)
    const [what = '', address = ''] = link?.purpose?.split(' ') ?? []
    try {
      if (link?.email && !link.used_by && what === 'email') {
        const { password = '' } = await readForm(call.request)
        await requirePassword(db, link.email, password, call.address)
      }
    } catch (failure) {
      return ask(what, address, failureText(failure))
    }
    try {
      await db.transaction().execute(async (transaction) => {
        const used = await transaction
          .updateTable('tickets')
          .set(({ ref }) => ({ used_by: ref('user_id') }))
          .where(isLink(token))
          .where('used_by', 'is', null)
          .returning('user_id')
          .executeTakeFirst()
        if (used?.user_id) await confirm(transaction, used.user_id, what as ConfirmedAddress, address)
      })
    } catch (failure) {
      if (!isDuplicate(failure)) throw failure
      return refuse('Another account has this address by now. You sign in with yours as before.')
    }
    // There stands what has become of it, also for whoever pressed twice.
    return new Response(null, { status: 303, headers: { Location: `/identity/confirm/${token}` } })
  }),
}
