/** Each is carried out once, in this order. What has landed never changes: a new step comes behind the last one. */
export const MIGRATIONS: readonly string[] = [
  `
  create table users (
    id text primary key,
    email text,
    password text,
    secret bytea,
    given_name text not null default '',
    family_name text not null default '',
    company text not null default '',
    industry text not null default '',
    secondary_email text not null default '',
    secondary_email_confirmed boolean not null default false,
    avatar text,
    settings jsonb not null default '{}',
    statistics jsonb not null default '{}',
    last_event bigint not null default 0,
    created timestamptz not null default now()
  );
  create unique index users_email on users (lower(email));

  create table oidc (
    model text not null,
    id text not null,
    payload jsonb not null,
    grant_id text,
    uid text,
    account_id text,
    consumed timestamptz,
    expires timestamptz,
    primary key (model, id)
  );
  create index oidc_grant on oidc (grant_id);
  create index oidc_uid on oidc (uid) where uid is not null;
  create index oidc_account on oidc (account_id) where account_id is not null;

  create table documents (
    id text primary key,
    title text not null,
    owner_id text not null references users on delete cascade,
    version integer not null default 1,
    last_event bigint not null default 0,
    file_size bigint not null default 0,
    source jsonb,
    created timestamptz not null default now(),
    modified timestamptz not null default now(),
    deleted timestamptz
  );
  create index documents_owner on documents (owner_id);

  create table document_users (
    document_id text not null references documents on delete cascade,
    user_id text not null references users on delete cascade,
    role text not null,
    tags text[] not null default '{}',
    accessed timestamptz,
    modified timestamptz,
    primary key (document_id, user_id)
  );
  create index document_users_user on document_users (user_id, document_id);

  create table links (
    document_id text not null references documents on delete cascade,
    role text not null,
    allow_anonymous boolean not null,
    seed bytea not null,
    token_hash bytea not null unique,
    primary key (document_id, role)
  );

  create table tickets (
    token_hash bytea primary key,
    kind text not null,
    document_id text references documents on delete cascade,
    user_id text references users on delete cascade,
    email text,
    role text,
    created_by text references users on delete cascade,
    used_by text references users on delete cascade,
    expires timestamptz not null
  );

  create table pages (
    document_id text not null references documents on delete cascade,
    id text not null,
    position double precision not null,
    resource_id text not null,
    revision integer not null default 1,
    record jsonb not null,
    primary key (document_id, id)
  );

  create table markups (
    document_id text not null,
    page_id text not null,
    id text not null,
    revision integer not null,
    author_id text not null,
    layer_id text,
    private_to text,
    record jsonb not null,
    primary key (document_id, page_id, id),
    foreign key (document_id, page_id) references pages on delete cascade
  );

  create table layers (
    document_id text not null references documents on delete cascade,
    id text not null,
    owner_id text not null,
    is_personal boolean not null,
    position double precision not null,
    record jsonb not null,
    primary key (document_id, id)
  );

  create table bookmarks (
    document_id text not null references documents on delete cascade,
    id text not null,
    parent text,
    position double precision not null,
    record jsonb not null,
    primary key (document_id, id)
  );

  create table scales (
    document_id text not null,
    page_id text not null,
    record jsonb not null,
    primary key (document_id, page_id),
    foreign key (document_id, page_id) references pages on delete cascade
  );

  create table commands (
    document_id text not null references documents on delete cascade,
    id text not null,
    user_id text not null,
    answer jsonb not null,
    created timestamptz not null default now(),
    primary key (document_id, user_id, id)
  );
  create index commands_created on commands (created);

  create table events (
    channel text not null,
    number bigint not null,
    target text not null,
    audience jsonb not null,
    payload jsonb not null,
    created timestamptz not null default now(),
    primary key (channel, number)
  );
  create index events_created on events (created);

  create table files (
    id text primary key,
    hash text not null,
    size bigint not null,
    type text not null,
    sender_id text not null,
    created timestamptz not null default now()
  );
  create index files_hash on files (hash);

  create table file_readers (
    file_id text not null references files on delete cascade,
    user_id text not null references users on delete cascade,
    primary key (file_id, user_id)
  );

  create table file_uses (
    file_id text not null,
    document_id text references documents on delete cascade,
    user_id text references users on delete cascade,
    item text not null,
    waits_for text
  );
  create unique index file_uses_once on file_uses (file_id, document_id, user_id, item) nulls not distinct;
  create index file_uses_document on file_uses (document_id, item);
  create index file_uses_user on file_uses (user_id, item);

  create table user_items (
    user_id text not null references users on delete cascade,
    kind text not null,
    id text not null,
    position double precision not null default 0,
    record jsonb not null,
    created timestamptz not null default now(),
    primary key (user_id, kind, id)
  );

  create table organizations (id text primary key, name text not null);
  create table members (
    organization_id text not null references organizations on delete cascade,
    user_id text not null references users on delete cascade,
    role integer not null,
    is_enabled boolean not null default true,
    primary key (organization_id, user_id)
  );
  create table member_invites (
    id text primary key,
    organization_id text not null references organizations on delete cascade,
    email text not null,
    role integer not null
  );

  create table drive_accounts (
    user_id text not null references users on delete cascade,
    drive text not null,
    id text not null,
    email text not null,
    name text,
    picture text,
    status text not null,
    tokens bytea not null,
    expires timestamptz not null,
    primary key (user_id, drive, id)
  );

  create table mails (
    id bigint generated always as identity primary key,
    recipient text not null,
    subject text not null,
    text text not null,
    created timestamptz not null default now()
  );
  `,
  `
  alter table member_invites add column token_hash bytea unique;
  `,
  `
  alter table users add column email_confirmed boolean not null default true;
  alter table users alter column email_confirmed set default false;
  `,
  // Connected drives are kept among what else somebody keeps.
  `
  drop table drive_accounts;
  `,
  `
  alter table member_invites add column used_by text references users on delete cascade;
  `,
  `
  alter table member_invites add column created_by text references users on delete cascade;
  alter table member_invites add column created timestamptz not null default now();
  `,
  `
  alter table file_uses add column ended timestamptz;
  create index file_uses_ended on file_uses (ended) where ended is not null;
  `,
  `
  create table starts (at timestamptz primary key, last_change timestamptz not null);
  `,
  `
  create table waiting_mails (
    id bigint generated always as identity primary key,
    sealed text not null,
    tries integer not null default 0,
    next_try timestamptz not null,
    created timestamptz not null default now()
  );
  `,
  `
  alter table document_users add column by_link boolean not null default false;
  `,
]
