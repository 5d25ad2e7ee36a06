/*
 * Lets members of an organisation see each other, change roles and invite people by mail, who then
 * join through a link. Calls under ROOT come from a known caller, whose row in members decides
 * what is allowed. Changes of members and new invitations go through changeOrganization, which
 * takes them one after another and reads the caller's role only once the organisation is locked.
 * An invitation is a row with the hash of its token: inviteAll writes it and mails the token, the
 * join pages find it again by that hash, and join marks it as used.
 */
import { html } from 'hono/html'
import { hasFields, isListOf, isOneOf, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import { changeAlone } from '../database/change-alone'
import type { Queries } from '../database/database'
import { type AccountCall, type Call, forNamed, type Routes, readBody, withoutToken } from '../http/call'
import { forbidden, invalid, notFound } from '../http/failures'
import { createLimit } from '../http/limits'
import { receiveUpload } from '../http/uploads'
import { failureText, hasEmail, isEmail, requirePassword } from '../identity/accounts'
import { answerPage, failureLine, field, readForm } from '../identity/page-frame'
import { hashSecret, newSecret } from '../identity/secrets'
import { sendMail } from '../mail/mails'

/** Their places are their numbers. */
const ROLES = ['Member', 'Administrator', 'AccountOwner'] as const
/**
 * Has to stay the place of 'Administrator' in ROLES. Roles are stored as numbers and compared with
 * < and >, so a new role may only be put where the order of rights still holds.
 */
const ADMINISTRATOR = 1
const ROOT = '/accounts/api/v1/organizations'
const MOST_A_DAY = 200
/**
 * Counted by the id of whoever invites, so the invitations to several organisations add up to one
 * sum.
 */
const mails = createLimit(MOST_A_DAY, 24 * 3600, `You can invite ${MOST_A_DAY} people a day.`)

/**
 * The db stands apart from the call so that the same check can run on the connection of a change
 * as well as on that of the call.
 */
type AsMember = Pick<AccountCall, 'caller' | 'params'> & { readonly db: Queries }

interface Membership {
  /** The organisation's */
  readonly id: string
  readonly role: number
}

/** The caller's own role; whoever isn't a member gets to know nothing. */
async function requireMember({ db, caller, params }: AsMember): Promise<Membership> {
  const id = params.organizationId ?? ''
  const member = await db
    .selectFrom('members')
    .select('role')
    .where('organization_id', '=', id)
    .where('user_id', '=', caller.id)
    .where('is_enabled', '=', true)
    .executeTakeFirst()
  // Unknown organisations, strangers and disabled members all end here with the same answer, so it
  // doesn't tell whether the organisation exists.
  if (!member) throw forbidden()
  return { id, role: member.role }
}

/** Nobody gives more than they have. */
async function requireAdministrator(call: AsMember, given = 0): Promise<Membership> {
  const organization = await requireMember(call)
  // An administrator is the least that is asked for: with given = 0 a role of 1 will do, with
  // given = 2 only an owner passes, as 1 < 2.
  if (organization.role < Math.max(ADMINISTRATOR, given)) throw forbidden()
  return organization
}

/** One at a time, and only then it is asked who may: two owners could make each other members at the same moment. */
const changeOrganization = <T>(
  call: AccountCall,
  given: number,
  change: (db: Queries, own: Membership) => Promise<T>,
): Promise<T> => {
  const { organizationId = '' } = call.params
  return changeAlone(call.db, organizationId, async (db) => {
    // Locks the row against other changes of this kind until the transaction ends. Unlike a full
    // FOR UPDATE, PostgreSQL lets the checks of foreign keys through meanwhile.
    await db.selectFrom('organizations').select('id').where('id', '=', organizationId).forNoKeyUpdate().execute()
    // The db of the change replaces that of the call, so the role is read after the lock. Read
    // before it, the role could be one that the change just ahead has taken away.
    return change(db, await requireAdministrator({ ...call, db }, given))
  })
}

/** Of somebody else, and nobody above the caller */
const changeMember = (call: AccountCall, change: { readonly role: number } | { readonly is_enabled: boolean }) =>
  changeOrganization(call, 'role' in change ? change.role : 0, async (db, { id, role }) => {
    const { memberId = '' } = call.params
    const member = await db
      .selectFrom('members')
      .innerJoin('users', 'users.id', 'user_id')
      .select(['role', 'email'])
      .where('organization_id', '=', id)
      .where('user_id', '=', memberId)
      .executeTakeFirst()
    if (!member) throw notFound()
    // Equals may change each other: an owner (2) may lower another owner, an administrator (1) may
    // not. As the caller's own row is out of reach, a change to an owner always leaves at least
    // the owner who made it.
    if (memberId === call.caller.id || member.role > role) throw forbidden()
    // The change sets one of the two columns, but what follows depends on both, so both are read
    // back.
    const now = await db
      .updateTable('members')
      .set(change)
      .where('organization_id', '=', id)
      .where('user_id', '=', memberId)
      .returning(['role', 'is_enabled'])
      .executeTakeFirstOrThrow()
    // Used invitations go, too, so a link that once let this member in leads nowhere afterwards.
    if (!now.is_enabled) await forgetInvites(db, id, member.email ?? '').execute()
    // Nobody comes back as what they were by an invitation that they wrote themselves.
    const mayInvite = now.is_enabled && now.role >= ADMINISTRATOR
    // Takes away what this member could no longer give. An owner who becomes an administrator
    // loses the invitations with role 2 and keeps those with 0 and 1; with -1 as the bound all of
    // them go, since even 0 is greater.
    await db
      .deleteFrom('member_invites')
      .where('organization_id', '=', id)
      .where('created_by', '=', memberId)
      .where('role', '>', mayInvite ? now.role : -1)
      .execute()
  })

/** What an organisation has sent to this address */
const forgetInvites = (db: Queries, organizationId: string, email: string) =>
  db.deleteFrom('member_invites').where('organization_id', '=', organizationId).where(hasEmail(email))

interface Invite {
  readonly email: string
  /**
   * A number already; names are turned by toNumber before they get here.
   */
  readonly role: number
}

/** All of them or none. Whoever is a member is left out, also when they are disabled: that is for the list of members. */
async function inviteAll(call: AccountCall, invites: readonly Invite[]): Promise<void> {
  const { settings, caller } = call
  // Looked for before anything is written or counted, so one wrong address refuses the whole list
  // and is named in the answer.
  const wrong = invites.find(({ email }) => !isEmail(email))
  if (wrong) throw invalid(`"${wrong.email}" is not an e-mail address.`, { propertyName: 'email' })
  // The highest role in the list decides who may send it: with roles 0, 2 and 1 the caller has to
  // be an owner. The leading 0 gives an empty list a proper value.
  const given = Math.max(0, ...invites.map(({ role }) => role))
  const { name, written } = await changeOrganization(call, given, async (db, { id }) => {
    const members = await db
      .selectFrom('members')
      .innerJoin('users', 'users.id', 'user_id')
      .select('email')
      .where('organization_id', '=', id)
      .execute()
    // Both sides are compared in lower case, as people write the same address in different ways.
    const known = new Set(members.map(({ email }) => email?.toLowerCase()))
    const others = invites.filter(({ email }) => !known.has(email.toLowerCase()))
    // Counts only those who will get a mail, and does so before the first row is written.
    mails.take(caller.id, others.length)
    // The token itself lives just here and in the mail. The table gets its hash, which findInvite
    // computes again from the link.
    const written = others.map((invite) => ({ ...invite, token: newSecret() }))
    for (const { email, role, token } of written) {
      // A new invitation replaces an older one to the same address in this organisation, so the
      // link in the earlier mail stops working.
      await forgetInvites(db, id, email).execute()
      const invite = { id: newId(), organization_id: id, email, role, token_hash: hashSecret(token) }
      // Who wrote it is kept, because changeMember looks for it when that member loses rights.
      await db
        .insertInto('member_invites')
        .values({ ...invite, created_by: caller.id })
        .execute()
    }
    const organization = db.selectFrom('organizations').select('name').where('id', '=', id)
    return { ...(await organization.executeTakeFirstOrThrow()), written }
  })
  // Mails go out after the change is done: the organisation isn't locked while they are sent, and
  // no link is sent for rows that could not be written.
  for (const { email, token } of written)
    await sendMail(call.db, settings, {
      to: email,
      subject: `Join ${name} in Quillory PDF`,
      text: `You are invited to work with ${name} in Quillory PDF.\n\nJoin: ${settings.publicUrl}/organizations/join/${token}`,
    })
}

/** Of a list from any program: names and other columns may stand beside the addresses, and headings above them. */
function readAddresses(text: string): readonly string[] {
  // Lines without a letter or digit, such as ";;;", are dropped first, so the heading is still at
  // index 0 when empty lines stand above it.
  const lines = text.split(/[\r\n]+/).filter((line) => /\w/.test(line))
  const found = lines.map((line, index) => {
    const address = /[^\s@,;:<>"']{1,64}@[^\s@,;:<>"']+/.exec(line)?.[0]
    // A first line without an @ counts as a heading and is dropped. Other lines without an address
    // are passed on, cut to 100 characters, so that inviteAll refuses the list and quotes them:
    // "Email" disappears, "fay at test.example" is reported.
    return address ?? (index === 0 && !line.includes('@') ? undefined : line.trim().slice(0, 100))
  })
  return uniqueValues(found.filter((address) => address !== undefined))
}

const isInvites = hasFields({ invites: isListOf(hasFields({ email: isText, role: isOneOf(...ROLES, 0, 1, 2) })) })
/**
 * Needs a role that isInvites has let through: 'Administrator' becomes 1, but an unknown name
 * would become -1.
 */
const toNumber = (role: unknown) => (typeof role === 'number' ? role : ROLES.indexOf(role as (typeof ROLES)[number]))

const answer = (title: string, text: string, status?: number) =>
  answerPage(title, html`<h1>${title}</h1><p>${text}</p><p class="end"><a href="/">To Quillory PDF</a></p>`, status)

const INVALID = () => answer('This invitation is no longer valid', 'Please ask for a new one.', 404)

/**
 * Finds used invitations as well. Until one is used, used_by is null and no member is joined, so
 * is_enabled is null; afterwards it tells whether whoever used it is still let in.
 */
const findInvite = ({ db, params }: Call) =>
  db
    .selectFrom('member_invites')
    .innerJoin('organizations', 'organizations.id', 'organization_id')
    .leftJoin('members', (on) =>
      on.onRef('members.organization_id', '=', 'organizations.id').onRef('user_id', '=', 'used_by'),
    )
    .selectAll('member_invites')
    .select(['name', 'is_enabled'])
    .where('token_hash', '=', hashSecret(params.token ?? ''))
    .executeTakeFirst()

type FoundInvite = NonNullable<Awaited<ReturnType<typeof findInvite>>>

/** The link went to this address, so whoever opens it may join with the account of the same address. */
const findInvited = ({ db }: Call, { email }: FoundInvite) =>
  db.selectFrom('users').select(['id', 'email_confirmed']).where(hasEmail(email)).executeTakeFirst()

/** Somebody else may have made an account that was never confirmed: its password tells. */
const askToJoin = ({ name, email }: FoundInvite, isConfirmed: boolean, failure?: string) =>
  answerPage(
    `Join ${name}`,
    html`<h1>Join ${name}</h1>
      <p>With your account ${email}</p>
      <form method="post">
        ${isConfirmed ? '' : field('password', 'Password', 'password', 'current-password')} ${failureLine(failure)}
        <button>Join</button>
      </form>
      ${isConfirmed ? '' : html`<p class="end"><a href="/identity/password">Forgot your password?</a></p>`}`,
    failure ? 400 : 200,
  )

const join = ({ db }: Call, { id, organization_id, role }: FoundInvite, userId: string) =>
  db.transaction().execute(async (transaction) => {
    // Marking the invitation comes first and decides: if the button is pressed twice at once, one
    // call updates the row and the other finds used_by set, gets 0n and leaves without adding
    // anybody. Both steps share a transaction, so no invitation is used up without its member.
    const invite = transaction.updateTable('member_invites').set({ used_by: userId }).where('id', '=', id)
    const { numUpdatedRows } = await invite.where('used_by', 'is', null).executeTakeFirst()
    if (numUpdatedRows === 0n) return
    // Whoever was disabled is let in again by an administrator alone.
    await transaction
      .insertInto('members')
      .values({ organization_id, user_id: userId, role })
      .onConflict((conflict) => conflict.doNothing())
      .execute()
  })

export const organizationRoutes: Routes = {
  [`GET ${ROOT}/list/my`]: forNamed(async ({ db, caller }) => ({
    result: await db
      .selectFrom('members')
      .innerJoin('organizations', 'organizations.id', 'organization_id')
      .select(['organizations.id', 'organizations.name'])
      .where('user_id', '=', caller.id)
      .where('is_enabled', '=', true)
      .orderBy('name')
      .execute(),
  })),
  [`GET ${ROOT}/:organizationId/members`]: forNamed(async (call) => {
    const { id } = await requireMember(call)
    // Without a query this is an empty text, which every entry includes, so the whole list is
    // returned.
    const wanted = (call.query.get('query') ?? '').toLowerCase()
    const members = await call.db
      .selectFrom('members')
      .innerJoin('users', 'users.id', 'user_id')
      .select(['user_id', 'given_name', 'family_name', 'email', 'role', 'is_enabled'])
      .where('organization_id', '=', id)
      .orderBy('family_name')
      .execute()
    const result = members.map((member) => ({
      id: member.user_id,
      name: `${member.given_name} ${member.family_name}`.trim(),
      email: member.email ?? '',
      role: ROLES[member.role],
      assigned: member.is_enabled,
    }))
    return { result: result.filter(({ name, email }) => `${name} ${email}`.toLowerCase().includes(wanted)) }
  }),
  [`PATCH ${ROOT}/:organizationId/members/:memberId/role`]: forNamed(async (call) =>
    changeMember(call, await readBody<{ role: number }>(call, hasFields({ role: isOneOf(0, 1, 2) }))),
  ),
  [`DELETE ${ROOT}/:organizationId/members/:memberId/license`]: forNamed((call) =>
    changeMember(call, { is_enabled: false }),
  ),
  [`PATCH ${ROOT}/:organizationId/members/:memberId/license`]: forNamed((call) =>
    changeMember(call, { is_enabled: true }),
  ),

  [`GET ${ROOT}/:organizationId/members/invites`]: forNamed(async (call) => {
    const { id } = await requireMember(call)
    const wanted = (call.query.get('query') ?? '').toLowerCase()
    const invites = await call.db
      .selectFrom('member_invites')
      .select(['id', 'email'])
      .where('organization_id', '=', id)
      .where('used_by', 'is', null)
      .orderBy('email')
      .execute()
    const found = invites.filter(({ email }) => email.toLowerCase().includes(wanted))
    return { result: found.map((entry) => ({ ...entry, organizationId: id })) }
  }),
  [`POST ${ROOT}/:organizationId/members/invites`]: forNamed(async (call) => {
    // Asked before the upload is read, so others can't make the server take in a file. inviteAll
    // asks again under the lock.
    await requireAdministrator(call)
    const text = await receiveUpload(call, async (file) => {
      let content = ''
      // The file is read to its end, but nothing more is kept once there are 100,000 characters.
      // The last chunk is added whole, so the text may be somewhat longer.
      for await (const chunk of file) if (content.length < 100_000) content += String(chunk)
      return content
    })
    await inviteAll(
      call,
      readAddresses(text).map((email) => ({ email, role: 0 })),
    )
  }),
  [`POST ${ROOT}/:organizationId/members/invite`]: forNamed(async (call) => {
    const { invites } = await readBody<{ invites: { email: string; role: string | number }[] }>(call, isInvites)
    await inviteAll(
      call,
      invites.map(({ email, role }) => ({ email: email.trim(), role: toNumber(role) })),
    )
  }),
  [`DELETE ${ROOT}/:organizationId/members/invite/:inviteId`]: forNamed(async (call) => {
    const { id } = await requireAdministrator(call)
    // The organisation is part of the condition, so an administrator can't remove an invitation of
    // another one by its id. An id that isn't there changes nothing and is no failure.
    await call.db
      .deleteFrom('member_invites')
      .where('organization_id', '=', id)
      .where('id', '=', call.params.inviteId ?? '')
      .execute()
  }),

  // Programs that look through mails open every link: only the button joins.
  'GET /organizations/join/:token': withoutToken(async (call) => {
    const found = await findInvite(call)
    // Covers a member who was disabled and, as the join then yields null, one whose row is gone.
    if (!found || (found.used_by && !found.is_enabled)) return INVALID()
    if (found.used_by) return answer(`Welcome to ${found.name}`, 'You are a member now.')
    const user = await findInvited(call, found)
    if (user) return askToJoin(found, user.email_confirmed)
    return answer(`Join ${found.name}`, `Create an account for ${found.email} first, then open this link again.`)
  }),
  'POST /organizations/join/:token': withoutToken(async (call) => {
    const found = await findInvite(call)
    if (!found) return INVALID()
    const user = await findInvited(call, found)
    const { password = '' } = await readForm(call.request)
    try {
      // An account with a confirmed address needs no password here, since the link went to that
      // address. For any other the password has to be right, and then the address counts as
      // confirmed from now on.
      if (user && !user.email_confirmed) {
        await requirePassword(call.db, found.email, password, call.address)
        await call.db.updateTable('users').set({ email_confirmed: true }).where('id', '=', user.id).execute()
      }
      // Without an account nothing happens here, and the page after the redirect asks to create
      // one.
      if (user) await join(call, found, user.id)
    } catch (failure) {
      return askToJoin(found, false, failureText(failure))
    }
    // There stands what has become of it, also for whoever pressed twice.
    return new Response(null, { status: 303, headers: { Location: `/organizations/join/${call.params.token}` } })
  }),
}
