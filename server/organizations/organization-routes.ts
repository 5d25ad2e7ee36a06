import { html } from 'hono/html'
import { hasFields, isListOf, isOneOf, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { type AccountCall, forNamed, type Routes, readBody, withoutToken } from '../http/call'
import { forbidden, invalid, notFound } from '../http/failures'
import { createLimit } from '../http/limits'
import { receiveUpload } from '../http/uploads'
import { hasEmail, isEmail } from '../identity/accounts'
import { answerPage } from '../identity/page-frame'
import { hashSecret, newSecret } from '../identity/secrets'
import { sendMail } from '../mail/mails'

/** Their places are their numbers. */
const ROLES = ['Member', 'Administrator', 'AccountOwner'] as const
const ADMINISTRATOR = 1
const ROOT = '/accounts/api/v1/organizations'
const mails = createLimit(200, 24 * 3600)

/** The caller's own role; whoever isn't a member gets to know nothing. */
async function requireMember({ db, caller, params }: AccountCall): Promise<{ id: string; role: number }> {
  const id = params.organizationId ?? ''
  const member = await db
    .selectFrom('members')
    .select('role')
    .where('organization_id', '=', id)
    .where('user_id', '=', caller.id)
    .where('is_enabled', '=', true)
    .executeTakeFirst()
  if (!member) throw forbidden()
  return { id, role: member.role }
}

/** Nobody gives more than they have. */
async function requireAdministrator(call: AccountCall, given = 0): Promise<{ id: string; role: number }> {
  const organization = await requireMember(call)
  if (organization.role < Math.max(ADMINISTRATOR, given)) throw forbidden()
  return organization
}

/** Somebody else, and nobody above the caller */
async function requireChangeable(call: AccountCall, given = 0) {
  const { id, role } = await requireAdministrator(call, given)
  const { memberId = '' } = call.params
  const member = await call.db
    .selectFrom('members')
    .select('role')
    .where('organization_id', '=', id)
    .where('user_id', '=', memberId)
    .executeTakeFirst()
  if (!member) throw notFound()
  if (memberId === call.caller.id || member.role > role) throw forbidden()
  return call.db.updateTable('members').where('organization_id', '=', id).where('user_id', '=', memberId)
}

async function invite(call: AccountCall, organizationId: string, email: string, role: number): Promise<void> {
  const { db, settings, caller } = call
  if (!isEmail(email)) throw invalid(`"${email}" is not an e-mail address.`, { propertyName: 'email' })
  mails.take(caller.id)
  const token = newSecret()
  await db.deleteFrom('member_invites').where('organization_id', '=', organizationId).where(hasEmail(email)).execute()
  await db
    .insertInto('member_invites')
    .values({ id: newId(), organization_id: organizationId, email, role, token_hash: hashSecret(token) })
    .execute()
  const { name } = await db
    .selectFrom('organizations')
    .select('name')
    .where('id', '=', organizationId)
    .executeTakeFirstOrThrow()
  await sendMail(db, settings, {
    to: email,
    subject: `Join ${name} in Quillory PDF`,
    text: `You are invited to work with ${name} in Quillory PDF.\n\nJoin: ${settings.publicUrl}/organizations/join/${token}`,
  })
}

const isInvites = hasFields({ invites: isListOf(hasFields({ email: isText, role: isOneOf(...ROLES, 0, 1, 2) })) })
const toNumber = (role: unknown) => (typeof role === 'number' ? role : ROLES.indexOf(role as (typeof ROLES)[number]))

const answer = (title: string, text: string, status?: number) =>
  answerPage(title, html`<h1>${title}</h1><p>${text}</p><p class="end"><a href="/">To Quillory PDF</a></p>`, status)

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
  [`PATCH ${ROOT}/:organizationId/members/:memberId/role`]: forNamed(async (call) => {
    const { role } = await readBody<{ role: number }>(call, hasFields({ role: isOneOf(0, 1, 2) }))
    await (await requireChangeable(call, role)).set({ role }).execute()
  }),
  [`DELETE ${ROOT}/:organizationId/members/:memberId/license`]: forNamed(async (call) => {
    await (await requireChangeable(call)).set({ is_enabled: false }).execute()
  }),
  [`PATCH ${ROOT}/:organizationId/members/:memberId/license`]: forNamed(async (call) => {
    await (await requireChangeable(call)).set({ is_enabled: true }).execute()
  }),

  [`GET ${ROOT}/:organizationId/members/invites`]: forNamed(async (call) => {
    const { id } = await requireMember(call)
    const wanted = (call.query.get('query') ?? '').toLowerCase()
    const invites = await call.db
      .selectFrom('member_invites')
      .select(['id', 'email'])
      .where('organization_id', '=', id)
      .orderBy('email')
      .execute()
    const found = invites.filter(({ email }) => email.toLowerCase().includes(wanted))
    return { result: found.map((entry) => ({ ...entry, organizationId: id })) }
  }),
  [`POST ${ROOT}/:organizationId/members/invites`]: forNamed(async (call) => {
    const { id } = await requireAdministrator(call)
    const text = await receiveUpload(call, async (file) => {
      let content = ''
      for await (const chunk of file) if (content.length < 100_000) content += String(chunk)
      return content
    })
    const lines = text.split(/\r?\n/).map((line) => line.replace(/^\ufeff?"?|"?[,;]*$/g, '').trim())
    const addresses = [...new Set(lines.filter((line) => line && !/^e-?mail$/i.test(line)))]
    const wrong = addresses.find((address) => !isEmail(address))
    if (wrong) throw invalid(`"${wrong}" is not an e-mail address.`, { propertyName: 'email' })
    for (const address of addresses) await invite(call, id, address, 0)
  }),
  [`POST ${ROOT}/:organizationId/members/invite`]: forNamed(async (call) => {
    const { invites } = await readBody<{ invites: { email: string; role: string | number }[] }>(call, isInvites)
    const { id } = await requireAdministrator(call, Math.max(0, ...invites.map(({ role }) => toNumber(role))))
    for (const { email, role } of invites) await invite(call, id, email.trim(), toNumber(role))
  }),
  [`DELETE ${ROOT}/:organizationId/members/invite/:inviteId`]: forNamed(async (call) => {
    const { id } = await requireAdministrator(call)
    await call.db
      .deleteFrom('member_invites')
      .where('organization_id', '=', id)
      .where('id', '=', call.params.inviteId ?? '')
      .execute()
  }),

  // The link went to this address: whoever has it may join with the account of the same address.
  'GET /organizations/join/:token': withoutToken(async ({ db, params }) => {
    const hash = hashSecret(params.token ?? '')
    const found = await db
      .selectFrom('member_invites')
      .innerJoin('organizations', 'organizations.id', 'organization_id')
      .selectAll('member_invites')
      .select('name')
      .where('token_hash', '=', hash)
      .executeTakeFirst()
    if (!found) return answer('This invitation is no longer valid', 'Please ask for a new one.', 404)
    const user = await db.selectFrom('users').select('id').where(hasEmail(found.email)).executeTakeFirst()
    if (!user)
      return answer(`Join ${found.name}`, `Create an account for ${found.email} first, then open this link again.`)
    await db.transaction().execute(async (transaction) => {
      await transaction.deleteFrom('member_invites').where('id', '=', found.id).execute()
      await transaction
        .insertInto('members')
        .values({ organization_id: found.organization_id, user_id: user.id, role: found.role })
        .onConflict((conflict) => conflict.columns(['organization_id', 'user_id']).doUpdateSet({ is_enabled: true }))
        .execute()
    })
    return answer(`Welcome to ${found.name}`, 'You are a member now.')
  }),
}
