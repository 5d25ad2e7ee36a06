/*
 * Decides who gets into a document and with what role. A share link stands for one role in one
 * document: whoever opens it is looked up by the hash of its token and then given that role
 * through the same function that gives access directly. The other routes change or end the place
 * of one person, after a check that this place exists and isn't the owner's. The routes write
 * links and places inside changeDocument or changeContents, with the database handle they are
 * given there, and return the events to tell together with the result.
 */
import { hasFields, isFlag, isText } from '@/core/values/checks'
import type { Queries } from '../database/database'
import type { Role } from '../database/tables'
import { changeContents, changeDocument, documentEvent, raiseVersion } from '../documents/changes'
import {
  type AccountCall,
  type Call,
  type Caller,
  type DocumentCall,
  forDocument,
  forEverybody,
  forNamed,
  type Routes,
  readBody,
} from '../http/call'
import { ApiFailure, forbidden, invalid, notFound } from '../http/failures'
import { createLimit } from '../http/limits'
import { createAnonymous, secretOf } from '../identity/anonymous-accounts'
import { hashSecret } from '../identity/secrets'
import { isAtLeast, parseRole } from './access'
import { linkAddress, newLink } from './link-tokens'
import { changeMembership, endMembership, findRole, setRole } from './membership'

/** Nobody is made an owner, and no anonymous account decides about people. */
function requireGivenRole(role: unknown): Role {
  const given = parseRole(role)
  if (!given || given === 'Owner') throw invalid('There is no such role.', { propertyName: 'role' })
  return given
}

/**
 * Asked before anything is read or written in the routes that decide about links and people,
 * because an anonymous account could have the Admin role there by a link.
 */
const requireNamed = ({ caller }: Pick<AccountCall, 'caller'>) => {
  if (caller.isAnonymous) throw forbidden()
}

/** Gives access to a document. Whoever has it already keeps the higher role, and whoever was once invited stays so. */
export async function share(
  db: Queries,
  documentId: string,
  userId: string,
  role: Role,
  byLink = false,
): Promise<'new' | 'raised' | 'known'> {
  const known = await findRole(db, { documentId, userId })
  if (!known) {
    await db
      .insertInto('document_users')
      .values({ document_id: documentId, user_id: userId, role, by_link: byLink })
      .execute()
    return 'new'
  }
  // A direct invitation clears the mark even when the role stays as it is, so this stands before
  // the comparison. The reverse never happens here: opening a link leaves the mark of a known
  // person alone.
  if (!byLink) await changeMembership(db, { documentId, userId }, { by_link: false })
  // An Admin who is given Admin again ends here as known, with no role written. Only a role above
  // the present one gets past this line, so sharing can't lower anybody.
  if (isAtLeast(known, role)) return 'known'
  await changeMembership(db, { documentId, userId }, { role })
  return 'raised'
}

/**
 * The token is compared by its hash, since the table holds no token. A link into a deleted
 * document fails exactly like an unknown one.
 */
async function findLink({ db, params }: Call) {
  const link = await db
    .selectFrom('links')
    .innerJoin('documents', 'documents.id', 'links.document_id')
    .select(['links.document_id', 'links.role', 'allow_anonymous'])
    .where('token_hash', '=', hashSecret(params.token ?? ''))
    .where('documents.deleted', 'is', null)
    .executeTakeFirst()
  if (!link) throw notFound({ errorMessage: 'Invalid share link' })
  return link
}

async function comeByLink(call: Call, documentId: string, userId: string, role: Role) {
  const known = await findRole(call.db, { documentId, userId })
  // Opening the same link again stops here, so it makes no second event. The role is read once
  // more by share inside the change.
  if (known && isAtLeast(known, role)) return 'known'
  return changeDocument(call.db, { documentId, userId }, async (db) => ({
    result: await share(db, documentId, userId, role, true),
    events: [documentEvent(documentId, 'Shared', { actionUser: userId })],
  }))
}

const newAnonymousAccounts = createLimit(300, 3600)

/**
 * A named caller joins with their own account and gets an empty secret. An anonymous one keeps its
 * account and is told its secret again, and without a caller a new account is made.
 */
async function openAnonymously(call: Call & { caller: Caller | null }) {
  const { document_id: documentId, role, allow_anonymous } = await findLink(call)
  const { caller, db, settings } = call
  if (caller && !caller.isAnonymous) {
    await comeByLink(call, documentId, caller.id, role)
    return { userId: caller.id, documentId, secret: '' }
  }
  // Stands after the branch for named callers, whom this setting doesn't concern, and before the
  // limit and the new account, so that a refused call uses up neither.
  if (!allow_anonymous) throw forbidden()
  // Counted by address, and only where an account is about to be made. Somebody who returns with
  // an anonymous account takes nothing from the limit.
  if (!caller) newAnonymousAccounts.take(call.address)
  const { userId, secret } = caller
    ? { userId: caller.id, secret: secretOf(settings, caller.id) }
    : await createAnonymous(db, settings)
  await comeByLink(call, documentId, userId, role)
  return { userId, documentId, secret }
}

/**
 * Gives the id from the path once it is sure that this person has a place in the document. The
 * owner's place can be neither changed nor removed by the routes that ask here.
 */
async function requireChangeable(call: DocumentCall): Promise<string> {
  requireNamed(call)
  const { userId = '' } = call.params
  const role = await findRole(call.db, { documentId: call.access.documentId, userId })
  if (!role) throw notFound()
  if (role === 'Owner') throw forbidden()
  return userId
}

export const peopleRoutes: Routes = {
  'POST /api/v1/documents/:documentId/links/:role': forDocument('Admin', async (call) => {
    requireNamed(call)
    const role = requireGivenRole(call.params.role)
    const { allowAnonymous } = await readBody<{ allowAnonymous: boolean }>(call, hasFields({ allowAnonymous: isFlag }))
    const { documentId, userId } = call.access
    return changeContents(call.db, call.access, async (db) => {
      const known = await db
        .selectFrom('links')
        .select(['seed', 'allow_anonymous'])
        .where('document_id', '=', documentId)
        .where('role', '=', role)
        .executeTakeFirst()
      // Whoever copies it again changes nothing.
      if (known?.allow_anonymous === allowAnonymous)
        return { result: { link: linkAddress(call.settings, known.seed) }, events: [] }
      // There is one link for each document and role. On a conflict only the setting is updated
      // and the fresh seed is dropped, so an address that was already passed on still works. The
      // answer must therefore use the seed that comes back from the table, not the one just made.
      const { seed } = await db
        .insertInto('links')
        .values({ document_id: documentId, role, allow_anonymous: allowAnonymous, ...newLink(call.settings) })
        .onConflict((conflict) =>
          conflict.columns(['document_id', 'role']).doUpdateSet({ allow_anonymous: allowAnonymous }),
        )
        .returning('seed')
        .executeTakeFirstOrThrow()
      const modified = await raiseVersion(db, documentId, userId)
      return { result: { link: linkAddress(call.settings, seed) }, events: [modified] }
    })
  }),
  'DELETE /api/v1/documents/:documentId/links/:role': forDocument('Admin', async (call) => {
    requireNamed(call)
    const role = requireGivenRole(call.params.role)
    const { documentId } = call.access
    // Somebody may have deleted the one that is meant, and made another.
    const address = call.query.get('link')
    await changeDocument(call.db, call.access, async (db) => {
      const link = await db
        .selectFrom('links')
        .select('seed')
        .where('document_id', '=', documentId)
        .where('role', '=', role)
        .executeTakeFirst()
      // Without an address the link of this role goes, whichever it is. With one, it goes only if
      // the stored seed still gives that address; otherwise nothing is deleted and the answer is
      // the same.
      if (link && (!address || address === linkAddress(call.settings, link.seed)))
        await db.deleteFrom('links').where('document_id', '=', documentId).where('role', '=', role).execute()
      return { result: undefined, events: [] }
    })
  }),

  'GET /api/v1/documents/links/:token': forNamed(async (call) => {
    const { document_id: documentId, role } = await findLink(call)
    // Somebody who gains nothing by the link gets a 409, but with the document's id, so that the
    // document can still be found from the answer.
    if ((await comeByLink(call, documentId, call.caller.id, role)) === 'known')
      throw new ApiFailure(409, { customState: { documentId } })
    return { documentId }
  }),
  'POST /api/v1/documents/links/:token/anonymous': forEverybody(openAnonymously),

  'POST /api/v1/documents/:documentId/users/:userId': forDocument('Admin', async (call) => {
    const userId = await requireChangeable(call)
    const role = requireGivenRole((await readBody<{ role: string }>(call, hasFields({ role: isText }))).role)
    const { documentId } = call.access
    await changeDocument(call.db, call.access, async (db) => {
      // Unlike share, this also lowers a role, and it brings earlier invitations down with it.
      await setRole(db, { documentId, userId }, role)
      return { result: undefined, events: [documentEvent(documentId, 'RoleChanged', { actionUsers: [userId], role })] }
    })
  }),
  'DELETE /api/v1/documents/:documentId/users/:userId': forDocument('Admin', async (call) => {
    const userId = await requireChangeable(call)
    const { documentId } = call.access
    await changeDocument(call.db, call.access, async (db) => {
      // Takes the person's invitations along with their place, so an old mail doesn't let them in
      // again.
      await endMembership(db, { documentId, userId })
      const events = [
        documentEvent(documentId, 'ShareRemoved', { actionUsers: [userId] }, [userId]),
        documentEvent(documentId, 'Changed', { actionUser: call.caller.id }),
      ]
      return { result: undefined, events }
    })
  }),
}
