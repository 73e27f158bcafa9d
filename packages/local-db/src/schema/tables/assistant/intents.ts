/*
 * Declares goals, the targets attached to them and the receipts of commands run on them. Deleting
 * a goal deletes its targets and receipts. The unique index on receipts covers the owner and the
 * idempotency key but neither the command nor the goal, so a key used for one goal cannot be used
 * again by the same owner for another. result is required, so a receipt can be inserted only once
 * there is a result to store with it. Replication is declared for goals and targets, not for
 * receipts.
 */
import { replicate } from '../../replication-policy.ts'
import {
  bigserial,
  char,
  CLOCK,
  defineTable,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'
import { ownerMembership } from '../accounts/workspaces.ts'

/** What a user is working toward, in one sentence. */
export const intents = defineTable(
  'intents',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    kind: varchar(20, { notNull: true, default: 'custom' }),
    statement: varchar(200, { notNull: true }),
    label: varchar(40),
    facets: jsonb(),
    /** proposed, active and paused are the current ones. */
    status: varchar(20, { notNull: true, default: 'proposed' }),
    created_via: varchar(20, { notNull: true }),
    confirmed_at: timestamp(),
    sort_order: integer({ notNull: true, default: 0 }),
    last_progress_at: timestamp(),
    done_at: timestamp(),
    /** Goes up by one with every change. */
    sync_version: integer({ notNull: true, default: 1 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'intents_user_status_idx', on: ['user_id', 'status'] },
      { name: 'intents_workspace_idx', on: ['workspace_id'] },
    ],
  },
)

/** Whom or what a goal concerns. */
export const intentTargets = defineTable(
  'intent_targets',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    intent_id: uuid({ notNull: true, references: toTable('intents', 'cascade') }),
    /** contact, global_profile, global_company or query */
    target_kind: varchar(20, { notNull: true }),
    /** For every kind but query, which has query_text. */
    target_id: uuid(),
    query_text: varchar(200),
    /** chat, frontier_sdui, webintel or graph_rank */
    resolved_from: varchar(40),
    status: varchar(20, { notNull: true, default: 'open' }),
    /** Goes up by one with every change. */
    sync_version: integer({ notNull: true, default: 1 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'intent_targets_intent_idx', on: ['intent_id'] },
      { name: 'intent_targets_target_idx', on: ['target_kind', 'target_id'] },
      { name: 'intent_targets_workspace_idx', on: ['workspace_id'] },
    ],
  },
)

/** A change to a goal, once for each idempotency key. */
export const intentCommandReceipts = defineTable(
  'intent_command_receipts',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true }),
    ...ownerColumns,
    intent_id: uuid({ notNull: true, references: toTable('intents', 'cascade') }),
    command: varchar(64, { notNull: true }),
    idempotency_key: varchar(255, { notNull: true }),
    actor: jsonb({ notNull: true }),
    payload_digest: char(64, { notNull: true }),
    result: jsonb({ notNull: true }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    foreignKeys: [ownerMembership('intent_command_receipts_owner_membership_fk')],
    indexes: [
      {
        name: 'intent_command_receipts_owner_idempotency_uq',
        on: ['user_id', 'workspace_id', 'idempotency_key'],
        unique: true,
      },
      { name: 'intent_command_receipts_intent_idx', on: ['user_id', 'workspace_id', 'intent_id', 'created_at'] },
    ],
  },
)

/**
 * No options are passed, so a column added to the table gets the default treatment of replicate
 * unless it is named here. The default of sync_version acts on insert alone: a row starts at 1,
 * and whatever updates it has to raise the number.
 */
export const intentsReplication = replicate(intents)

/**
 * target_id has no foreign key, because target_kind decides which sort of row it points to.
 * Deleting a contact therefore leaves its target rows in place, and a reader must cope with an id
 * that no longer resolves, as well as with the null id of a query.
 */
export const intentTargetsReplication = replicate(intentTargets)
