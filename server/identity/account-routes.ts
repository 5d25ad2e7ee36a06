import { sql } from 'kysely'
import { hasFields } from '@/core/values/checks'
import { deepEqual } from '@/core/values/deep-equal'
import { isPlainObject } from '@/core/values/records'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { lockDocuments } from '../documents/changes'
import { deleteForGood } from '../documents/delete-for-good'
import { recordAccountEvent, recordPerson } from '../documents/events'
import { isPicture } from '../files/file-types'
import { type AccountCall, forAccounts, forEverybody, forNamed, type Routes, readBody } from '../http/call'
import { answerTagged, refuseOutdated, tagOf } from '../http/entity-tags'
import { ApiFailure, invalid, notFound } from '../http/failures'
import { isId, isShortText, maybe } from '../http/field-checks'
import { createLimit } from '../http/limits'
import { receiveUpload } from '../http/uploads'
import { tellProcesses } from '../hub/notices'
import { changeAccount } from './account-changes'
import { EMAIL_TAKEN, hasEmail, isEmail } from './accounts'
import { isAnonymousAccount } from './anonymous-accounts'
import { avatarFileId, PICTURES_OF_PEOPLE } from './avatars'
import { claimAccount } from './claim-account'
import { forgetLinks, mailConfirmation } from './email-confirmation'
import { readClaims } from './provider'
import { newSecret } from './secrets'

const MAX_AVATAR = 5 * 2 ** 20
const MAX_SETTINGS = 256 * 2 ** 10
const wrongSecrets = createLimit(10, 15 * 60)

const isSecret = hasFields({ userId: isId, secret: isId })

interface ProfileChange {
  readonly givenName?: string
  readonly familyName?: string
  readonly email?: string
  /** Null takes it away. */
  readonly secondaryEmail?: string | null
  readonly company?: string
  readonly industry?: string
}

const isName = maybe(isShortText(100))
const isAddress = maybe(isShortText(254))
const isProfileChange = hasFields({
  givenName: isName,
  familyName: isName,
  email: isAddress,
  secondaryEmail: isAddress,
  company: isName,
  industry: isName,
})

const readUser = ({ db, caller }: Pick<AccountCall, 'caller'> & { readonly db: Queries }) =>
  db.selectFrom('users').selectAll().where('id', '=', caller.id).executeTakeFirstOrThrow()

async function changeProfile(call: AccountCall): Promise<void> {
  const { db, caller } = call
  const change = await readBody<ProfileChange>(call, isProfileChange)
  for (const name of ['email', 'secondaryEmail'] as const)
    if (change[name] && !isEmail(change[name])) throw invalid('This is not an e-mail address.', { propertyName: name })
  const user = await readUser(call)
  const { email, secondaryEmail } = change
  if (email && email.toLowerCase() !== user.email?.toLowerCase()) {
    const other = await db.selectFrom('users').select('id').where(hasEmail(email)).executeTakeFirst()
    if (other) throw invalid(EMAIL_TAKEN, { propertyName: 'email' })
    await mailConfirmation(call, caller.id, email, 'email')
  } else if (email) await forgetLinks(db, caller.id, 'email', email)
  const { givenName, familyName, company, industry } = change
  const isOtherSecond = secondaryEmail !== undefined && (secondaryEmail ?? '') !== user.secondary_email
  const second = isOtherSecond && { secondaryEmail: secondaryEmail ?? '', secondaryEmailConfirmed: false }
  await changeAccount(db, caller.id, async (transaction) => {
    const { given_name, family_name, ...stored } = await transaction
      .updateTable('users')
      // What isn't named stays, also as another device has just changed it.
      .set((row) => ({
        given_name: givenName ?? row.ref('given_name'),
        family_name: familyName ?? row.ref('family_name'),
        company: company ?? row.ref('company'),
        industry: industry ?? row.ref('industry'),
        ...(second && { secondary_email: second.secondaryEmail, secondary_email_confirmed: false }),
      }))
      .where('id', '=', caller.id)
      .returning(['given_name', 'family_name', 'company', 'industry'])
      .executeTakeFirstOrThrow()
    const profile = { firstName: given_name, lastName: family_name, ...stored, ...second }
    await recordAccountEvent(transaction, caller.id, { actionPerformed: 'ProfileChanged', ...profile })
    if (givenName !== undefined || familyName !== undefined) await recordPerson(transaction, caller.id)
  })
  if (isOtherSecond && secondaryEmail) await mailConfirmation(call, caller.id, secondaryEmail, 'secondaryEmail')
}

/** All are small choices, but for the folders: a tree that goes up as a whole. */
const foldersTag = (settings: Readonly<Record<string, unknown>>) => tagOf(settings.tagFolderHierarchy)

function answerSettings(settings: Readonly<Record<string, unknown>>): Response {
  const eTag = foldersTag(settings)
  return answerTagged({ settings, eTag }, eTag)
}

/** What another device has chosen meanwhile stays, and so does what another version of the application keeps there. */
async function changeSettings(call: AccountCall): Promise<Response> {
  const { db, caller } = call
  const isSettings = hasFields({ settings: isPlainObject })
  const { settings } = await readBody<{ settings: Record<string, unknown> }>(call, isSettings, MAX_SETTINGS)
  return changeAccount(db, caller.id, async (transaction) => {
    const { settings: stored } = await readUser({ ...call, db: transaction })
    if ('tagFolderHierarchy' in settings) refuseOutdated(call, stored.tagFolderHierarchy, settings.tagFolderHierarchy)
    const changed = Object.fromEntries(
      Object.entries(settings).filter(([key, value]) => !deepEqual(stored[key], value)),
    )
    const text = toJson({ ...stored, ...changed })
    if (text.length > Math.max(MAX_SETTINGS, toJson(stored).length))
      throw invalid('There is no room for these settings.', { errorCode: 'Invalid' })
    const eTag = foldersTag(JSON.parse(text))
    if (Object.keys(changed).length > 0) {
      await transaction.updateTable('users').set({ settings: text }).where('id', '=', caller.id).execute()
      await recordAccountEvent(transaction, caller.id, { actionPerformed: 'SettingsChanged', settings: changed, eTag })
    }
    return answerTagged({ eTag }, eTag)
  })
}

async function replaceAvatar(call: AccountCall): Promise<string> {
  const { db, caller, files, settings } = call
  const { hash, size, type } = await receiveUpload(call, (file) => files.put(file, MAX_AVATAR, caller.id))
  if (!isPicture(type)) throw new ApiFailure(422)
  // It stands in profiles that others keep, so its address has no end; nobody can guess it.
  const secret = newSecret()
  const url = `${settings.publicUrl}${PICTURES_OF_PEOPLE}${secret}`
  await db.transaction().execute(async (transaction) => {
    const id = avatarFileId(secret)
    await transaction.insertInto('files').values({ id, hash, size, type, sender_id: caller.id }).execute()
    await transaction.deleteFrom('file_uses').where('user_id', '=', caller.id).where('item', '=', 'avatar').execute()
    await transaction
      .insertInto('file_uses')
      .values({ file_id: id, document_id: null, user_id: caller.id, item: 'avatar', waits_for: null })
      .execute()
    await transaction.updateTable('users').set({ avatar: url }).where('id', '=', caller.id).execute()
    await recordAccountEvent(transaction, caller.id, { actionPerformed: 'AvatarUpdated', url })
    await recordPerson(transaction, caller.id)
  })
  return url
}

/** Nobody but an owner makes another one: an organisation without any would stay so. One without members goes. */
async function leaveOrganizations(db: Queries, userId: string): Promise<void> {
  // Counted only once they are locked: two owners may leave at the same moment.
  await sql`select from organizations join members on organization_id = organizations.id
    where user_id = ${userId} order by organizations.id for no key update of organizations`.execute(db)
  const { rows } = await sql<{ id: string; name: string; others: number; owners: number }>`
    select organizations.id, name,
      (select count(*) from members where organization_id = organizations.id and user_id <> ${userId}) as others,
      (select count(*) from members
        where organization_id = organizations.id and user_id <> ${userId} and role = 2 and is_enabled) as owners
    from organizations join members as own on organization_id = organizations.id
    where own.user_id = ${userId} and own.role = 2`.execute(db)
  for (const { id, name, others, owners } of rows) {
    if (others === 0) await db.deleteFrom('organizations').where('id', '=', id).execute()
    else if (owners === 0)
      throw invalid(`You are the only owner of ${name}. Make somebody else Account Owner in the User Directory first.`)
  }
}

async function deleteAccount({ db, caller }: AccountCall): Promise<void> {
  await db.transaction().execute(async (transaction) => {
    await leaveOrganizations(transaction, caller.id)
    const all = await transaction
      .selectFrom('document_users')
      .select('document_id')
      .where('user_id', '=', caller.id)
      .execute()
    await lockDocuments(
      transaction,
      all.map(({ document_id }) => document_id),
    )
    const own = await transaction.selectFrom('documents').select('id').where('owner_id', '=', caller.id).execute()
    await deleteForGood(
      transaction,
      own.map(({ id }) => id),
    )
    await transaction.deleteFrom('markups').where('private_to', '=', caller.id).execute()
    // Whoever has come by an invitation keeps it as their way to the document.
    await transaction
      .updateTable('tickets')
      .set({ created_by: null })
      .where('created_by', '=', caller.id)
      .where('used_by', 'is not', null)
      .execute()
    await transaction.deleteFrom('oidc').where('account_id', '=', caller.id).execute()
    await transaction.deleteFrom('users').where('id', '=', caller.id).execute()
    await tellProcesses(transaction, { kind: 'signedOut', userId: caller.id })
  })
}

export const accountRoutes: Routes = {
  'POST /identity/api/v1/token/anonymous': forEverybody(async (call) => {
    const account = await readBody<{ userId: string; secret: string }>(call, isSecret)
    const { userId } = account
    const attempt = `${userId} ${call.address}`
    wrongSecrets.take(attempt)
    if (!(await isAnonymousAccount(call.db, call.settings, account))) throw notFound()
    wrongSecrets.forget(attempt)
    return { accessToken: await call.tokens.signAnonymous(userId), refreshToken: '' }
  }),
  // Devices that knew it ask, and nobody can sign in there any more. No name can be guessed.
  'GET /api/v1/users/:userId/deleted': forEverybody(async ({ db, params: { userId } }) => {
    const user = await db
      .selectFrom('users')
      .select('id')
      .where('id', '=', userId ?? '')
      .executeTakeFirst()
    return { isDeleted: user === undefined }
  }),
  'POST /api/v1/users/me/claim-anonymous': forNamed(async (call) => {
    await claimAccount(call, await readBody(call, isSecret))
  }),

  'GET /identity/userinfo': forNamed(async ({ db, caller }) => ({
    ...(await readClaims(db, caller.id)),
    sid: caller.sessionId,
  })),
  'GET /identity/api/v2/profile': forAccounts(async (call) => {
    const user = await readUser(call)
    return {
      firstName: user.given_name,
      lastName: user.family_name,
      email: user.email ?? undefined,
      emailConfirmed: user.email_confirmed,
      secondaryEmail: user.secondary_email,
      secondaryEmailConfirmed: user.secondary_email_confirmed,
      company: user.company,
      industry: user.industry,
      avatar: user.avatar ?? undefined,
    }
  }),
  'POST /identity/api/v2/profile': forNamed(changeProfile),
  'POST /identity/api/v2/profile/resend-secondary-email-confirmation': forNamed(async (call) => {
    const { secondary_email: address, secondary_email_confirmed: isConfirmed } = await readUser(call)
    if (!address) throw notFound()
    if (!isConfirmed) await mailConfirmation(call, call.caller.id, address, 'secondaryEmail')
  }),

  'PUT /api/v1/users/me/avatar': forNamed(replaceAvatar),
  'GET /api/v1/users/me/settings': forNamed(async (call) => answerSettings((await readUser(call)).settings)),
  'POST /api/v1/users/me/settings': forNamed(changeSettings),
  'GET /api/v1/users/me/statistics': forAccounts(async (call) => ({ statistics: (await readUser(call)).statistics })),
  'DELETE /api/v1/users/me': forNamed(deleteAccount),
}
