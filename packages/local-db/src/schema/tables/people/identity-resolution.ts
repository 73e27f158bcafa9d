import {
  arrayOf,
  bigint,
  bigserial,
  CLOCK,
  date,
  defineTable,
  EMPTY_LIST,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  NO_TEXTS,
  NO_UUIDS,
  numeric,
  ownerColumns,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A handle that was seen: an address, a number, an account. It may belong to a contact. */
export const contactIdentities = defineTable(
  'contact_identities',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** email, phone, linkedin or whatsapp */
    channel: varchar(20, { notNull: true }),
    identifier: text({ notNull: true }),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    resolution: varchar(20, { notNull: true, default: 'pending' }),
    confidence: numeric(4, 3),
    display_name: text(),
    display_hints: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    source: varchar(50, { notNull: true }),
    first_seen_at: timestamp({ notNull: true, default: NOW }),
    last_seen_at: timestamp({ notNull: true, default: NOW }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
    person_id: uuid({ references: toTable('identity_people', 'set null') }),
    endpoint_class: varchar(16),
    link_class: varchar(4),
    policy_version: varchar(40),
    decision: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    decided_at: timestamp(),
    revision: bigint({ notNull: true, default: 0 }),
  },
  {
    uniques: [
      {
        name: 'contact_identities_owner_channel_identifier_uq',
        on: ['user_id', 'workspace_id', 'channel', 'identifier'],
      },
    ],
    indexes: [
      { name: 'contact_identities_owner_resolution_idx', on: ['user_id', 'workspace_id', 'channel', 'resolution'] },
      { name: 'contact_identities_person_idx', on: ['person_id'], where: 'person_id IS NOT NULL' },
      { name: 'contact_identities_contact_idx', on: ['contact_id'] },
      { name: 'contact_identities_user_resolution_idx', on: ['user_id', 'resolution'] },
      { name: 'contact_identities_workspace_idx', on: ['workspace_id'] },
    ],
  },
)

/** A person made of one or more handles. */
export const identityPeople = defineTable(
  'identity_people',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    display_name: text(),
    /** What the handles call the person. */
    presented_names: jsonb({ notNull: true, default: EMPTY_LIST }),
    admitted_contact_id: uuid({ references: toTable('contacts', 'set null') }),
    merged_into: uuid({ references: toTable('identity_people', 'set null') }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'identity_people_owner_idx', on: ['user_id', 'workspace_id'] },
      {
        name: 'identity_people_admitted_contact_idx',
        on: ['admitted_contact_id'],
        where: 'admitted_contact_id IS NOT NULL',
      },
    ],
  },
)

/** Progress of resolving a user's handles. */
export const identityOwnerState = defineTable(
  'identity_owner_state',
  {
    ...ownerColumns,
    policy_version: varchar(40, { notNull: true }),
    roster_digest: text(),
    resolved_through: timestamp(),
    last_run_at: timestamp(),
    last_run: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    revision: bigint({ notNull: true, default: 0 }),
    backfill_day: date(),
    backfill_bytes: bigint({ notNull: true, default: 0 }),
    bootstrapped_at: timestamp(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { primaryKey: ['user_id', 'workspace_id'] },
)

/** Queued resolution of one group of handles. */
export const identityWork = defineTable(
  'identity_work',
  {
    ...ownerColumns,
    component: text({ notNull: true }),
    requested_revision: bigint({ notNull: true, default: 1 }),
    processed_revision: bigint({ notNull: true, default: 0 }),
    priority: smallint({ notNull: true, default: 1 }),
    reasons: arrayOf(text(), { notNull: true, default: NO_TEXTS }),
    status: varchar(16, { notNull: true, default: 'pending' }),
    available_at: timestamp({ notNull: true, default: CLOCK }),
    lease_token: uuid(),
    lease_expires_at: timestamp(),
    attempts: integer({ notNull: true, default: 0 }),
    waiting_on: arrayOf(uuid(), { notNull: true, default: NO_UUIDS }),
    waiting_until: timestamp(),
    judge_fingerprint: text(),
    judge_attempts: integer({ notNull: true, default: 0 }),
    judge_reserved_tokens: integer({ notNull: true, default: 0 }),
    judgment: jsonb(),
    last_error: text(),
    processed_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { primaryKey: ['user_id', 'workspace_id', 'component'] },
)

/** Handles that share a key may be one person. */
export const identityCandidateKeys = defineTable(
  'identity_candidate_keys',
  {
    ...ownerColumns,
    key: text({ notNull: true }),
    component: text({ notNull: true }),
  },
  {
    primaryKey: ['user_id', 'workspace_id', 'key', 'component'],
    indexes: [{ name: 'identity_candidate_keys_component_idx', on: ['user_id', 'workspace_id', 'component'] }],
  },
)

/** Evidence for whom a handle belongs to. */
export const identityEvidence = defineTable(
  'identity_evidence',
  {
    id: bigserial({ primaryKey: true }),
    ...ownerColumns,
    identity_id: uuid({ notNull: true, references: toTable('contact_identities', 'cascade') }),
    kind: varchar(30, { notNull: true }),
    asserts: jsonb({ notNull: true }),
    /** Empty without a source, so that such evidence is stored once too. */
    source_type: varchar(50, { notNull: true, default: '' }),
    source_id: varchar(200, { notNull: true, default: '' }),
    observed_at: timestamp({ notNull: true, default: NOW }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'identity_evidence_idempotency_key', on: ['identity_id', 'kind', 'source_type', 'source_id'] }],
    indexes: [{ name: 'identity_evidence_user_idx', on: ['user_id'] }],
  },
)

/** The contacts that a handle may belong to. A handle has at most one open cluster. */
export const identityClusters = defineTable(
  'identity_clusters',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    identity_id: uuid({ notNull: true, references: toTable('contact_identities', 'cascade') }),
    /** match or new_person */
    bucket: varchar(20, { notNull: true, default: 'new_person' }),
    /** A contact, a band (high or mid) and reasons each. */
    candidates: jsonb({ notNull: true, default: EMPTY_LIST }),
    ai_verdict: jsonb(),
    status: varchar(20, { notNull: true, default: 'open' }),
    resolved_contact_id: uuid({ references: toTable('contacts', 'set null') }),
    resolved_at: timestamp(),
    decided_by: varchar(20),
    source_digest: text(),
    explanation: text(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'identity_clusters_one_open_per_identity', on: ['identity_id'], unique: true, where: "status = 'open'" },
      { name: 'identity_clusters_user_status_idx', on: ['user_id', 'status'] },
      { name: 'identity_clusters_user_bucket_open_idx', on: ['user_id', 'bucket'], where: "status = 'open'" },
    ],
  },
)
