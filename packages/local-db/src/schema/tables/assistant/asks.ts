/*
 * Stores questions to a user, the items one answer covers, the devices that can answer, and each
 * question's showing on a device. A question starts open, may be claimed, and ends in a closed
 * state; its items and showings are deleted with it. Deleting the tool call, device job or errand
 * behind it deletes the question too, whereas a deleted conversation is merely cleared from it. A
 * device_id is unique only among unrevoked rows of ask_devices, so a device can enrol again once
 * its old row has revoked_at set, and other tables hold that id without a foreign key.
 */
import {
  arrayOf,
  bigint,
  bytea,
  CLOCK,
  defineTable,
  integer,
  jsonb,
  NO_TEXTS,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/**
 * The unique indexes built on this allow one live question per tool call, device job, errand or
 * approval execution. While a tool call's question is open or claimed, a second insert for it
 * fails; once the first is dismissed, its row leaves the index and another may be opened. A
 * replacement must therefore come after the old question has left both states, even within one
 * transaction. The subject index isn't unique, so live questions may share a subject_key. A
 * further live state belongs here, or its rows would escape these limits.
 */
const LIVE = "state IN ('open', 'claimed')"

/** A question to the user, before the system acts. */
export const asks = defineTable(
  'asks',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    tool_call_id: uuid({ references: toTable('agent_tool_calls', 'cascade') }),
    device_job_id: uuid({ references: toTable('device_jobs', 'cascade') }),
    computer_errand_id: uuid({ references: toTable('qiro_computer_errands', 'cascade') }),
    vault_release_id: uuid(),
    approval_execution_id: uuid(),
    signing_key: text(),
    /** linkedin_check and others */
    kind: text({ notNull: true }),
    action: text({ notNull: true }),
    subject_key: text(),
    /** What the card shows. */
    face: jsonb({ notNull: true }),
    material: jsonb(),
    proof: text({ notNull: true }),
    /** Proofs that may answer it: face, tap and session. */
    accepts: arrayOf(text(), { notNull: true }),
    action_hash: bytea({ notNull: true }),
    nonce: bytea({ notNull: true }),
    /** open and claimed are live; then done, failed, dismissed, withdrawn, expired or superseded. */
    state: text({ notNull: true, default: 'open' }),
    origin: text({ notNull: true }),
    conversation_id: uuid({ references: toTable('chat_conversations', 'set null') }),
    channel_binding_id: uuid({ references: toTable('channel_bindings', 'set null') }),
    opened_at: timestamp({ notNull: true, default: CLOCK }),
    /** Until then it is shown prominently. */
    island_until: timestamp({ notNull: true }),
    expires_at: timestamp({ notNull: true }),
    island_closed_at: timestamp(),
    linked_at: timestamp(),
    claimed_at: timestamp(),
    settle_ref: uuid({ references: toTable('scheduled_emails', 'set null') }),
    closed_at: timestamp(),
    answered_proof: text(),
    answered_device_id: uuid(),
    answered_key_id: text(),
    signature: bytea(),
    superseded_by: uuid(),
    failure_reason: text(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      {
        name: 'asks_live_tool_call',
        on: ['tool_call_id'],
        unique: true,
        where: `${LIVE} AND tool_call_id IS NOT NULL`,
      },
      {
        name: 'asks_live_device_job',
        on: ['device_job_id'],
        unique: true,
        where: `${LIVE} AND device_job_id IS NOT NULL`,
      },
      {
        name: 'asks_live_computer_errand',
        on: ['computer_errand_id'],
        unique: true,
        where: `${LIVE} AND computer_errand_id IS NOT NULL`,
      },
      { name: 'asks_member_open', on: ['user_id', { column: 'opened_at', order: 'desc' }], where: LIVE },
      { name: 'asks_member_recent', on: ['user_id', 'workspace_id', { column: 'opened_at', order: 'desc' }] },
      { name: 'asks_subject', on: ['user_id', 'subject_key'], where: `${LIVE} AND subject_key IS NOT NULL` },
      { name: 'asks_claimed_due', on: ['claimed_at'], where: "state = 'claimed'" },
      { name: 'asks_island_due', on: ['island_until'], where: 'island_closed_at IS NULL' },
      { name: 'asks_expiry_due', on: ['expires_at'], where: "state = 'open'" },
      { name: 'asks_tool_call', on: ['tool_call_id'], where: 'tool_call_id IS NOT NULL' },
      { name: 'asks_device_job', on: ['device_job_id'], where: 'device_job_id IS NOT NULL' },
      { name: 'asks_computer_errand', on: ['computer_errand_id'], where: 'computer_errand_id IS NOT NULL' },
      {
        name: 'asks_live_approval_execution',
        on: ['approval_execution_id'],
        unique: true,
        where: `${LIVE} AND approval_execution_id IS NOT NULL`,
      },
      { name: 'asks_approval_execution', on: ['approval_execution_id'], where: 'approval_execution_id IS NOT NULL' },
    ],
  },
)

/** One of the things that a single answer approves. */
export const askItems = defineTable(
  'ask_items',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ask_id: uuid({ notNull: true, references: toTable('asks', 'cascade') }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    position: integer({ notNull: true }),
    kind: text({ notNull: true }),
    material: jsonb({ notNull: true }),
    material_hash: bytea({ notNull: true }),
    state: text({ notNull: true, default: 'pending' }),
    vault_release_id: uuid(),
    outcome: text(),
    outcome_ref: text(),
    claimed_at: timestamp(),
    settled_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'ask_items_one_position', on: ['ask_id', 'position'] }],
    indexes: [
      { name: 'ask_items_one_release', on: ['vault_release_id'], unique: true, where: 'vault_release_id IS NOT NULL' },
      { name: 'ask_items_member_hash', on: ['user_id', 'material_hash'] },
    ],
  },
)

/** A device that can answer with a proof of its own. */
export const askDevices = defineTable(
  'ask_devices',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    device_id: uuid({ notNull: true }),
    ...ownerColumns,
    session_id: uuid({ notNull: true }),
    model: text({ notNull: true }),
    /** Checks answers that were tapped. */
    tap_key: bytea({ notNull: true }),
    /** Checks answers that a face confirmed. */
    face_key: bytea({ notNull: true }),
    tap_key_id: text({ notNull: true }),
    face_key_id: text({ notNull: true }),
    vault_key: bytea(),
    vault_key_id: text(),
    vault_recv_key: bytea(),
    vault_enrolled_at: timestamp(),
    vault_caps: arrayOf(text(), { notNull: true, default: NO_TEXTS }),
    app_attest_key_id: text(),
    app_attest_public_key: bytea(),
    app_attest_counter: bigint(),
    app_attest_environment: text(),
    start_token: text(),
    irl_start_token: text(),
    push_token: text(),
    push_environment: text({ notNull: true }),
    enrolled_at: timestamp({ notNull: true, default: CLOCK }),
    announced_at: timestamp(),
    revoked_at: timestamp(),
    revoked_reason: text(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'ask_devices_live_session', on: ['user_id', 'session_id'], unique: true, where: 'revoked_at IS NULL' },
      { name: 'ask_devices_live_device', on: ['device_id'], unique: true, where: 'revoked_at IS NULL' },
      { name: 'ask_devices_member', on: ['user_id', { column: 'enrolled_at', order: 'desc' }] },
    ],
  },
)

/** A question as it stands on one device. */
export const askActivities = defineTable(
  'ask_activities',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ask_id: uuid({ notNull: true, references: toTable('asks', 'cascade') }),
    device_id: uuid({ notNull: true }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    update_token: text(),
    pushed_at: timestamp(),
    started_at: timestamp(),
    ended_at: timestamp(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'ask_activities_one', on: ['ask_id', 'device_id'] }],
    indexes: [{ name: 'ask_activities_member', on: ['user_id', 'device_id'], where: 'ended_at IS NULL' }],
  },
)
