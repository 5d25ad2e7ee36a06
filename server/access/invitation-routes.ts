import { sql } from 'kysely'
import { hasFields, isAnything, isText } from '@/core/values/checks'
import type { Queries } from '../database/database'
import { changeContents, changeDocument, documentEvent } from '../documents/changes'
import { turnedTo } from '../documents/page-records'
import type { AccountCall, Call } from '../http/call'
import { forDocument, forEverybody, forNamed, type Routes, readBody } from '../http/call'
import { forbidden, invalid, notFound } from '../http/failures'
import { isId, maybe } from '../http/field-checks'
import { createLimit } from '../http/limits'
import { hasEmail, isEmail } from '../identity/accounts'
import { mailConfirmation } from '../identity/email-confirmation'
import { hashSecret, newSecret } from '../identity/secrets'
import { sendMail } from '../mail/mails'
import { isAtLeast, parseRole, requireAccess } from './access'
import { invitationToken } from './link-tokens'
import { findRole, INVITATION_TIME, isDecidedSince, isWayIn } from './membership'
import { share } from './people-routes'

const mails = createLimit(200, 24 * 3600, 'You can invite 200 people a day.')

const nameOf = (person: { given_name: string; family_name: string; email: string | null }) =>
  `${person.given_name} ${person.family_name}`.trim() || (person.email ?? '')

const INVALID = { errorMessage: 'Invalid invitation' }

async function findInvitation({ db, params }: Call, userId?: string) {
  const invitation = await db
    .selectFrom('tickets')
    .innerJoin('documents', 'documents.id', 'tickets.document_id')
    .selectAll('tickets')
    .select(['documents.title', 'documents.owner_id'])
    .where('token_hash', '=', hashSecret(params.token ?? ''))
    .where('kind', '=', 'invitation')
    .where((row) => row.or([row('expires', '>', sql<Date>`now()`), isWayIn]))
    .where('documents.deleted', 'is', null)
    .executeTakeFirst()
  // It holds once, but whoever has used it may open it again: on another device, before they sign in there.
  if (!invitation || (invitation.used_by && userId && invitation.used_by !== userId)) throw notFound(INVALID)
  // After its time, it only leads back whoever has used it: what the document has become is nobody else's business.
  if (!userId && invitation.expires < new Date()) throw forbidden()
  return invitation
}

/** Carries out the owner's answer once, and tells whoever asked. */
async function answerRequest(call: AccountCall, isApproved: boolean): Promise<void> {
  const { db, params, caller, settings } = call
  const request = await db
    .selectFrom('tickets')
    .innerJoin('documents', 'documents.id', 'document_id')
    .innerJoin('users', 'users.id', 'user_id')
    .select(['document_id', 'user_id', 'used_by', 'role', 'title', 'users.email'])
    .where('token_hash', '=', hashSecret(params.token ?? ''))
    .where('kind', '=', 'access request')
    .where('expires', '>', sql<Date>`now()`)
    .executeTakeFirst()
  const role = isApproved ? 'Collaborator' : null
  if (!request?.document_id || !request.user_id || (request.used_by && request.role !== role))
    throw notFound({ propertyName: 'token', errorCode: 'NotFound' })
  const { document_id: documentId, user_id: userId, title, email } = request
  const access = await requireAccess(db, documentId, caller.id, 'Owner')
  const answer = async (queries: Queries) => {
    const { numUpdatedRows } = await queries
      .updateTable('tickets')
      .set({ used_by: caller.id, role })
      .where('token_hash', '=', hashSecret(params.token ?? ''))
      .where('used_by', 'is', null)
      .executeTakeFirst()
    return numUpdatedRows > 0n
  }
  const isNew = isApproved
    ? await changeDocument(db, access, async (transaction) => {
        const isFirst = await answer(transaction)
        if (isFirst) await share(transaction, documentId, userId, role ?? 'Collaborator')
        return { result: isFirst, events: [documentEvent(documentId, 'Shared', { actionUser: userId })] }
      })
    : await answer(db)
  if (!isNew || !email) return
  await sendMail(db, settings, {
    to: email,
    subject: isApproved ? `You can open "${title}" now` : `No access to "${title}"`,
    text: isApproved
      ? `You asked for access to "${title}" in Quillory PDF, and its owner has said yes.\n\nOpen it: ${settings.publicUrl}/documents/${documentId}`
      : `You asked for access to "${title}" in Quillory PDF. Its owner has said no.`,
  })
}

export const invitationRoutes: Routes = {
  'POST /api/v1/documents/:documentId/invites': forDocument('Admin', async (call) => {
    const { db, caller, access, settings } = call
    if (caller.isAnonymous) throw forbidden()
    const { invitee, inviteeRole, id } = await readBody<{ invitee: string; inviteeRole: string; id?: string }>(
      call,
      hasFields({ invitee: isText, inviteeRole: isText, id: maybe(isId) }),
    )
    const [email, role] = [invitee.trim(), parseRole(inviteeRole)]
    if (!isEmail(email)) throw invalid('This is not an e-mail address.', { propertyName: 'invitee' })
    if (!role || role === 'Owner') throw invalid('There is no such role.', { propertyName: 'inviteeRole' })
    const known = await db
      .selectFrom('document_users')
      .innerJoin('users', 'users.id', 'user_id')
      .select(['role'])
      .where('document_id', '=', access.documentId)
      .where(hasEmail(email))
      .executeTakeFirst()
    if (known && isAtLeast(known.role, role))
      throw invalid('This person has access already.', { propertyName: 'invitee' })
    mails.take(caller.id)
    // Sent again after its answer was lost, it is the same one.
    const token = id ? invitationToken(settings, `${access.documentId} ${caller.id} ${id}`) : newSecret()
    const [sender, { title }] = await Promise.all([
      db.selectFrom('users').selectAll().where('id', '=', caller.id).executeTakeFirstOrThrow(),
      db.selectFrom('documents').select('title').where('id', '=', access.documentId).executeTakeFirstOrThrow(),
    ])
    const expires = new Date(Date.now() + INVITATION_TIME)
    const ticket = { token_hash: hashSecret(token), kind: 'invitation', document_id: access.documentId } as const
    const isNew = await changeContents(db, access, async (transaction) => {
      const written = await transaction
        .insertInto('tickets')
        .values({ ...ticket, email, role, created_by: caller.id, expires })
        .onConflict((conflict) => conflict.doNothing())
        .returning('kind')
        .execute()
      return { result: written.length > 0, events: [] }
    })
    if (!isNew) return
    const link = `${settings.publicUrl}/documents/invites/${token}/accept`
    await sendMail(db, settings, {
      to: email,
      subject: `${nameOf(sender)} shares "${title}" with you`,
      text: `${nameOf(sender)} invites you to "${title}" in Quillory PDF.\n\nOpen it: ${link}\n\nThe link holds for 30 days.`,
    })
  }),
  'GET /api/v1/documents/invitationdetails/:token': forEverybody(async (call) => {
    const invitation = await findInvitation(call, call.caller?.id)
    const people = await call.db
      .selectFrom('users')
      .selectAll()
      .where('id', 'in', [invitation.owner_id, invitation.created_by ?? ''])
      .execute()
    const [owner, creator] = [invitation.owner_id, invitation.created_by].map((id) =>
      people.find((person) => person.id === id),
    )
    const first = await call.db
      .selectFrom('pages')
      .select(['resource_id', sql<number>`(record->>'resourcePageNo')::integer`.as('page'), turnedTo.as('rotation')])
      .where('document_id', '=', invitation.document_id ?? '')
      .orderBy('position')
      .orderBy('id')
      .limit(1)
      .executeTakeFirst()
    // Whoever opens it has no account yet, and whoever has invited them may have left: the owner may always see it.
    const thumbnail =
      first &&
      call.addresses.make({
        by: invitation.owner_id,
        fileId: first.resource_id,
        page: first.page,
        rotation: first.rotation ?? undefined,
      })
    return {
      result: {
        title: invitation.title,
        thumbnail,
        role: invitation.role,
        owner: owner && nameOf(owner),
        ownerAvatar: owner?.avatar ?? undefined,
        creator: creator && nameOf(creator),
        creatorAvatar: creator?.avatar ?? undefined,
      },
    }
  }),
  'POST /api/v1/documents/consumeinvitation/:token': forNamed(async (call) => {
    const { document_id, token_hash, created_by } = await findInvitation(call, call.caller.id)
    const documentId = document_id ?? ''
    // Whoever wrote it only looks where it leads: it is for somebody else.
    if (created_by === call.caller.id) return { documentId }
    const person = { documentId, userId: call.caller.id }
    await changeDocument(call.db, person, async (db) => {
      const invitation = await db
        .updateTable('tickets')
        .set({ used_by: call.caller.id })
        .where('token_hash', '=', token_hash)
        .where((row) => row.or([row('used_by', 'is', null), row('used_by', '=', call.caller.id)]))
        .returning(['role', 'expires', sql<boolean>`expires > now()`.as('isOpen')])
        .executeTakeFirst()
      if (!invitation) throw notFound(INVALID)
      if (invitation.isOpen && !(await isDecidedSince(db, person, invitation.expires)))
        await share(db, documentId, call.caller.id, invitation.role ?? 'Reader')
      else if (!(await findRole(db, person))) throw notFound(INVALID)
      return { result: undefined, events: [documentEvent(documentId, 'Shared', { actionUser: call.caller.id })] }
    })
    return { documentId }
  }),

  'POST /api/v1/documents/access/:documentId': forNamed(async (call) => {
    await readBody(call, isAnything).catch(() => undefined)
    const { db, caller, settings } = call
    const documentId = call.params.documentId ?? ''
    const person = await db.selectFrom('users').selectAll().where('id', '=', caller.id).executeTakeFirstOrThrow()
    // The owner decides by the address: anybody could have typed it. The first mail may be gone, or too old.
    if (!person.email_confirmed) {
      await mailConfirmation(call, caller.id, person.email ?? '', 'registered')
      throw invalid('Please confirm your e-mail address first. We have sent you a mail with the link.')
    }
    mails.take(caller.id)
    const document = await db
      .selectFrom('documents')
      .innerJoin('users', 'users.id', 'owner_id')
      .select(['title', 'email'])
      .where('documents.id', '=', documentId)
      .executeTakeFirst()
    // The same answer for what doesn't exist: nobody finds out ids this way.
    if (!document?.email) return
    const token = newSecret()
    const expires = new Date(Date.now() + INVITATION_TIME)
    await db
      .insertInto('tickets')
      .values({
        token_hash: hashSecret(token),
        kind: 'access request',
        document_id: documentId,
        user_id: caller.id,
        expires,
      })
      .execute()
    const link = (answer: string) => `${settings.publicUrl}/documents/${documentId}/access/${answer}?token=${token}`
    await sendMail(db, settings, {
      to: document.email,
      subject: `${nameOf(person)} asks for access to "${document.title}"`,
      text: `${nameOf(person)} (${person.email ?? ''}) would like to work on "${document.title}".\n\nAllow it: ${link('approve')}\n\nRefuse it: ${link('reject')}`,
    })
  }),
  'POST /api/v1/documents/access/approve/:token': forNamed((call) => answerRequest(call, true)),
  'POST /api/v1/documents/access/reject/:token': forNamed((call) => answerRequest(call, false)),
}
