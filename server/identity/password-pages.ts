import { html } from 'hono/html'
import { sql } from 'kysely'
import { ownValue } from '@/core/values/records'
import { type Call, type Routes, withoutToken } from '../http/call'
import { ApiFailure } from '../http/failures'
import { createLimit } from '../http/limits'
import { tellProcesses } from '../hub/notices'
import { sendMail } from '../mail/mails'
import { checkNewPassword, hasEmail } from './accounts'
import { answerPage, failureLine, field, readForm } from './page-frame'
import { hashPassword, hashSecret, newSecret } from './secrets'

const HOUR = 3_600_000
const mails = createLimit(5, 3600)
const requests = createLimit(50, 3600)

const HOME = html`<p class="end"><a href="/signin/start">Sign in</a></p>`

const askForAddress = () =>
  answerPage(
    'Forgot your password?',
    html`<h1>Forgot your password?</h1>
      <p>We’ll send you a link to choose a new one.</p>
      <form method="post" action="/identity/password">
        ${field('email', 'E-mail address', 'email', 'username')}
        <button>Send link</button>
      </form>
      ${HOME}`,
  )

async function mailLink({ db, settings }: Call, email: string): Promise<void> {
  const user = await db.selectFrom('users').select(['id', 'email']).where(hasEmail(email)).executeTakeFirst()
  if (!user?.email) return
  mails.take(user.id)
  const token = newSecret()
  const ticket = { token_hash: hashSecret(token), kind: 'password', user_id: user.id } as const
  await db
    .insertInto('tickets')
    .values({ ...ticket, expires: new Date(Date.now() + HOUR) })
    .execute()
  await sendMail(db, settings, {
    to: user.email,
    subject: 'Choose a new password',
    text: `With this link, you can choose a new password within an hour:\n\n${settings.publicUrl}/identity/password/${token}\n\nIf you didn't ask for this, there is nothing to do: your password stays as it is.`,
  })
}

const chooseForm = (token: string, failure?: string) =>
  answerPage(
    'Choose a new password',
    html`<h1>Choose a new password</h1>
      <p>You’ll be signed out on all devices.</p>
      <form method="post" action="/identity/password/${token}">
        ${field('password', 'New password', 'password', 'new-password')} ${failureLine(failure)}
        <button>Save password</button>
      </form>`,
    failure ? 400 : 200,
  )

const expired = () =>
  answerPage(
    'Choose a new password',
    html`<h1>This link has expired</h1>
      <p>It was used before, or is more than an hour old.</p>
      <p class="end"><a href="/identity/password">Send me another one</a></p>`,
    400,
  )

const findTicket = ({ db, params }: Call) =>
  db
    .selectFrom('tickets')
    .select('user_id')
    .where('token_hash', '=', hashSecret(params.token ?? ''))
    .where('kind', '=', 'password')
    .where('expires', '>', sql<Date>`now()`)
    .executeTakeFirst()

/** Whoever knew the old password, or has an open session, is out. The link has shown that the address is theirs. */
async function savePassword({ db, address }: Call, userId: string, chosen: string): Promise<void> {
  const password = await hashPassword(chosen, address)
  await db.transaction().execute(async (transaction) => {
    await transaction.updateTable('users').set({ password, email_confirmed: true }).where('id', '=', userId).execute()
    // Nor does the account go to an address that they have asked for. The link of its first mail still says what holds.
    const tickets = transaction.deleteFrom('tickets').where('user_id', '=', userId)
    const isFirst = sql<boolean>`coalesce(email, '') like 'registered %'`
    await tickets.where('kind', 'in', ['password', 'e-mail']).where(isFirst, 'is', false).execute()
    await transaction.deleteFrom('oidc').where('account_id', '=', userId).execute()
    await tellProcesses(transaction, { kind: 'signedOut', userId })
  })
}

/** What was done is told at an address of its own: whoever comes back to it sends no form again. */
const DONE: Readonly<Record<string, () => Promise<Response>>> = {
  sent: () =>
    answerPage(
      'Look into your mails',
      html`<h1>Look into your mails</h1>
        <p>If there is an account with this address, a link is on its way.</p>
        ${HOME}`,
    ),
  saved: () => answerPage('Password saved', html`<h1>Your new password holds</h1>${HOME}`),
}
const showDone = (what: 'sent' | 'saved') =>
  new Response(null, { status: 303, headers: { Location: `/identity/password?done=${what}` } })

export const passwordRoutes: Routes = {
  'GET /identity/password': withoutToken(({ query }) => (ownValue(DONE, query.get('done') ?? '') ?? askForAddress)()),
  'POST /identity/password': withoutToken(async (call) => {
    requests.take(call.address)
    const { email = '' } = await readForm(call.request)
    // Nobody learns here who has an account: neither from the answer, nor from the time that it takes.
    void mailLink(call, email.trim()).catch((failure) => {
      if (!(failure instanceof ApiFailure)) console.error(failure)
    })
    return showDone('sent')
  }),
  'GET /identity/password/:token': withoutToken(async (call) =>
    (await findTicket(call)) ? chooseForm(call.params.token ?? '') : expired(),
  ),
  'POST /identity/password/:token': withoutToken(async (call) => {
    const ticket = await findTicket(call)
    if (!ticket?.user_id) return expired()
    const { password = '' } = await readForm(call.request)
    try {
      checkNewPassword(password)
    } catch (failure) {
      if (!(failure instanceof ApiFailure)) throw failure
      return chooseForm(call.params.token ?? '', failure.error.errorMessage)
    }
    await savePassword(call, ticket.user_id, password)
    return showDone('saved')
  }),
}
