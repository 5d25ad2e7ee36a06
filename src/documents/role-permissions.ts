export type DocumentRole = 'owner' | 'admin' | 'collaborator' | 'reader'

const OWNERS: readonly DocumentRole[] = ['owner', 'admin']

/** What each role may do to a document. Readers may do none of it. */
export const DOCUMENT_ROLE_PERMISSIONS = {
  'document/setRole': OWNERS,
  'document/invite': OWNERS,
  'document/share': OWNERS,
  'document/markup': ['owner', 'collaborator', 'admin'],
  'document/delete': ['owner'],
  'document/layers/add': OWNERS,
  'document/layers/edit': OWNERS,
  'document/layers/delete': OWNERS,
  'document/pages/add': OWNERS,
  'document/pages/edit': OWNERS,
  'document/pages/delete': OWNERS,
} satisfies Record<string, readonly DocumentRole[]>

export type DocumentAction = keyof typeof DOCUMENT_ROLE_PERMISSIONS

/** Actions and roles also come from stored records and the server, so both are checked here. */
export function can(action: DocumentAction, role: string | null | undefined): boolean {
  if (!Object.hasOwn(DOCUMENT_ROLE_PERMISSIONS, action)) {
    console.warn('Unknown can action', action, role)
    return false
  }
  const roles: readonly string[] = DOCUMENT_ROLE_PERMISSIONS[action]
  return role !== null && role !== undefined && roles.includes(role)
}

/** Projects have no permissions of their own here: whoever sees one may do everything in it. */
export const projectPermission =
  (_projectId: string | null | undefined) =>
  (_state: unknown) =>
  (_permission: string): boolean =>
    true
