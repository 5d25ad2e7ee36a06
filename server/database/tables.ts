import type { ColumnType, Generated, JSONColumnType } from 'kysely'

type Time = ColumnType<Date, Date | undefined, Date>
type MaybeTime = ColumnType<Date | null, Date | null | undefined, Date | null>
type Json<T> = JSONColumnType<T & object, string | (T & object), string | (T & object)>

export type Role = 'Owner' | 'Admin' | 'Collaborator' | 'Reader'

interface UsersTable {
  id: string
  /** None for those who came by a link */
  email: string | null
  /** Somebody with this account has opened a link that went there. */
  email_confirmed: Generated<boolean>
  password: string | null
  /** Opens an anonymous account again; only its hash is kept. */
  secret: Buffer | null
  given_name: Generated<string>
  family_name: Generated<string>
  company: Generated<string>
  industry: Generated<string>
  secondary_email: Generated<string>
  secondary_email_confirmed: Generated<boolean>
  avatar: string | null
  settings: ColumnType<Record<string, unknown>, string | undefined, string>
  statistics: ColumnType<Record<string, unknown>, string | undefined, string>
  last_event: Generated<number>
  created: Time
}

/** What the sign-in library keeps, under hashed ids */
interface OidcTable {
  model: string
  id: string
  payload: ColumnType<Record<string, unknown>, string, string>
  grant_id: string | null
  uid: string | null
  account_id: string | null
  consumed: MaybeTime
  expires: MaybeTime
}

interface DocumentsTable {
  id: string
  title: string
  owner_id: string
  /** Rises with what others see of the document itself */
  version: Generated<number>
  last_event: Generated<number>
  file_size: Generated<number>
  source: ColumnType<Record<string, unknown> | null, string | null | undefined, string | null>
  created: Time
  modified: Time
  deleted: MaybeTime
}

interface DocumentUsersTable {
  document_id: string
  user_id: string
  role: Role
  tags: Generated<string[]>
  accessed: MaybeTime
  modified: MaybeTime
  /** Nobody has invited them: they came by a link alone. */
  by_link: Generated<boolean>
}

interface LinksTable {
  document_id: string
  role: Role
  allow_anonymous: boolean
  /** The token is made from it and our key: it can be told again, and isn't in the database. */
  seed: Buffer
  token_hash: Buffer
}

interface TicketsTable {
  token_hash: Buffer
  kind: 'invitation' | 'access request' | 'e-mail' | 'password' | 'decision' | 'claim'
  document_id: string | null
  user_id: string | null
  email: string | null
  role: Role | null
  created_by: string | null
  used_by: string | null
  expires: Time
}

interface PagesTable {
  document_id: string
  id: string
  position: number
  resource_id: string
  revision: Generated<number>
  record: ColumnType<Record<string, unknown>, string, string>
}

interface MarkupsTable {
  document_id: string
  page_id: string
  id: string
  revision: number
  author_id: string
  layer_id: string | null
  /** Only this person sees it */
  private_to: string | null
  record: ColumnType<Record<string, unknown>, string, string>
}

interface LayersTable {
  document_id: string
  id: string
  owner_id: string
  is_personal: boolean
  position: number
  record: ColumnType<Record<string, unknown>, string, string>
}

interface BookmarksTable {
  document_id: string
  id: string
  parent: string | null
  position: number
  record: ColumnType<Record<string, unknown>, string, string>
}

interface ScalesTable {
  document_id: string
  page_id: string
  record: ColumnType<Record<string, unknown>, string, string>
}

/** What a command was answered, for the same one sent again */
interface CommandsTable {
  document_id: string
  id: string
  user_id: string
  answer: ColumnType<Record<string, unknown>, string, string>
  created: Time
}

interface EventsTable {
  /** A document's id, or an account's behind an @ */
  channel: string
  number: number
  /** The hub's method, and who hears it */
  target: string
  audience: Json<Audience>
  payload: ColumnType<Record<string, unknown>, string, string>
  created: Time
}

/** Who hears an event: whoever has the document open, everybody with access to it, these accounts, or one and all who share with it */
export type Audience =
  | { readonly to: 'listeners'; readonly only?: readonly string[]; readonly except?: readonly string[] }
  | { readonly to: 'people'; readonly also?: readonly string[] }
  | { readonly to: 'accounts'; readonly only: readonly string[] }
  | { readonly to: 'colleagues'; readonly of: string }

interface FilesTable {
  id: string
  hash: string
  size: number
  type: string
  sender_id: string
  created: Time
}

interface FileReadersTable {
  file_id: string
  user_id: string
}

/** What a document, somebody's private markup in it (both ids), or something that somebody keeps refers to */
interface FileUsesTable {
  file_id: string
  document_id: string | null
  user_id: string | null
  item: string
  /** Who named a file that wasn't there yet: only when that person sends it, does it belong here. */
  waits_for: string | null
  /** For a day, whoever could read the file may put back what showed it. */
  ended: MaybeTime
}

export interface UserItemsTable {
  user_id: string
  kind: 'signature' | 'toolbar' | 'stamp' | 'markup' | 'template' | 'drive account'
  id: string
  position: Generated<number>
  record: ColumnType<Record<string, unknown>, string, string>
  created: Time
}

interface OrganizationsTable {
  id: string
  name: string
}

interface MembersTable {
  organization_id: string
  user_id: string
  /** 0, 1 and 2: member, administrator, owner of the account */
  role: number
  is_enabled: Generated<boolean>
}

interface MemberInvitesTable {
  id: string
  organization_id: string
  email: string
  role: number
  token_hash: Buffer | null
  created_by: string | null
  used_by: string | null
  created: Time
}

interface MailsTable {
  id: Generated<number>
  recipient: string
  subject: string
  text: string
  created: Time
}

/** What a mail server hasn't taken yet */
export interface WaitingMailsTable {
  id: Generated<number>
  sealed: string
  /** How often it has come again */
  tries: Generated<number>
  next_try: Time
  created: Time
}

/** Of the server, on this database */
interface StartsTable {
  at: Date
  /** The last one that it found there */
  last_change: Date
}

export interface Tables {
  users: UsersTable
  oidc: OidcTable
  documents: DocumentsTable
  document_users: DocumentUsersTable
  links: LinksTable
  tickets: TicketsTable
  pages: PagesTable
  markups: MarkupsTable
  layers: LayersTable
  bookmarks: BookmarksTable
  scales: ScalesTable
  commands: CommandsTable
  events: EventsTable
  files: FilesTable
  file_readers: FileReadersTable
  file_uses: FileUsesTable
  user_items: UserItemsTable
  organizations: OrganizationsTable
  members: MembersTable
  member_invites: MemberInvitesTable
  mails: MailsTable
  waiting_mails: WaitingMailsTable
  starts: StartsTable
}
