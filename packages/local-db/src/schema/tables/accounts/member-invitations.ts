/*
 * Declares who may invite, their invitations, the copy of the slots that devices get, and the
 * admissions that follow. Invitations hang on the inviter's user_id and go with the inviter, while
 * an admission points at an invitation's public_id and outlives it with a null. Of these tables
 * only the occupancy one is replicated, so email and token hashes stay on the server. Its columns
 * have no defaults, so whoever writes a row must supply them all, the id included.
 */
import { replicate } from '../../replication-policy.ts'
import {
  bigint,
  bigserial,
  defineTable,
  integer,
  NOW,
  text,
  textOf,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/**
 * Types the state column of both slot tables and feeds their check, so a new state is added here
 * once. The checks and partial indexes below also spell out 'joined' and 'revoked' by hand, and
 * renaming either means changing those too.
 */
const STATES = ['sending', 'uncertain', 'sent', 'joined', 'revoked'] as const
/**
 * Becomes state IN ('sending', 'uncertain', 'sent', 'joined', 'revoked'). The column is plain text
 * to the database, so this check is what makes it refuse other values.
 */
const KNOWN_STATE = `state IN (${STATES.map(state => `'${state}'`).join(', ')})`
/**
 * Together with the unique index on owner and slot, this caps an owner at two invitations that
 * aren't revoked. With slot 1 joined and slot 2 sent, a third fails: slot 3 breaks the range, and
 * 1 or 2 breaks the index. Joining therefore doesn't free a slot.
 */
const SLOT_RANGE = 'slot IN (1, 2)'

/** Who may invite. The link's token is kept as its hash alone. */
export const memberInviteOwners = defineTable('member_invite_owners', {
  id: bigserial({ primaryKey: true }),
  user_id: uuid({ notNull: true, unique: true, references: toTable('profiles', 'cascade') }),
  token_nonce: uuid({ notNull: true }),
  token_hash: varchar(64, { notNull: true, unique: true }),
  updated_at: timestamp({ notNull: true, default: NOW }),
})

/** An invitation in one of its owner's two slots. Revoking it frees the slot. */
export const memberInvitations = defineTable(
  'member_invitations',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true }),
    owner_id: uuid({ notNull: true, references: toTable('member_invite_owners', 'cascade', 'user_id') }),
    /** 1 or 2 */
    slot: integer({ notNull: true }),
    /** A repeated request has the same one. */
    request_id: uuid({ notNull: true }),
    email: varchar(254),
    token_hash: varchar(64, { unique: true }),
    /** "uncertain" when delivery was not confirmed. */
    state: textOf(STATES, { notNull: true }),
    provider_id: text(),
    claimed_by: uuid({ references: toTable('profiles', 'set null') }),
    created_at: timestamp({ notNull: true, default: NOW }),
    attempted_at: timestamp(),
    invited_at: timestamp(),
    joined_at: timestamp(),
    revoked_at: timestamp(),
  },
  {
    checks: [
      { name: 'member_invitations_slot_range', condition: SLOT_RANGE },
      { name: 'member_invitations_state', condition: KNOWN_STATE },
      { name: 'member_invitations_joined', condition: "(state = 'joined') = (joined_at IS NOT NULL)" },
      { name: 'member_invitations_revoked', condition: "(state = 'revoked') = (revoked_at IS NOT NULL)" },
    ],
    indexes: [
      { name: 'member_invitations_active_slot', on: ['owner_id', 'slot'], unique: true, where: "state <> 'revoked'" },
      { name: 'member_invitations_active_email', on: ['owner_id', 'email'], unique: true, where: "state <> 'revoked'" },
      { name: 'member_invitations_request', on: ['owner_id', 'request_id'], unique: true },
    ],
  },
)

/** The invitation slots as their owner's devices see them, without addresses. */
export const memberInviteOccupancy = defineTable(
  'member_invite_occupancy',
  {
    id: bigint({ primaryKey: true }),
    owner_id: uuid({ notNull: true }),
    /** 1 or 2 */
    slot: integer({ notNull: true }),
    state: textOf(STATES, { notNull: true }),
    created_at: timestamp({ notNull: true }),
  },
  {
    checks: [
      { name: 'member_invite_occupancy_slot_range', condition: SLOT_RANGE },
      { name: 'member_invite_occupancy_state', condition: KNOWN_STATE },
    ],
    indexes: [{ name: 'member_invite_occupancy_owner_idx', on: ['owner_id', 'id'] }],
  },
)

/**
 * The table has no workspace_id, so its contract takes its scope from this owner column and
 * becomes an account's, keyed by bigint. The local index leaves out revoked rows, since one slot
 * may have had several of them before its present invitation.
 */
export const memberInviteOccupancyReplication = replicate(memberInviteOccupancy, {
  visibleToOwner: 'owner_id',
  localIndexes: [{ columns: ['owner_id', 'slot'], where: "state <> 'revoked'" }],
})

/** An admitted member, with the invitation that was used. */
export const memberAdmissions = defineTable('member_admissions', {
  id: bigserial({ primaryKey: true }),
  user_id: uuid({ notNull: true, unique: true, references: toTable('profiles', 'cascade') }),
  invitation_id: uuid({ references: toTable('member_invitations', 'set null', 'public_id') }),
  admitted_at: timestamp({ notNull: true, default: NOW }),
})

/** An invitation that takes no member's slot. */
export const houseInvitations = defineTable(
  'house_invitations',
  {
    id: uuid({ primaryKey: true }),
    token_hash: text({ notNull: true }),
    note: text(),
    invited_by: uuid({ references: toTable('profiles', 'set null') }),
    created_at: timestamp({ notNull: true, default: NOW }),
    claimed_by: uuid({ references: toTable('profiles', 'set null') }),
    claimed_at: timestamp(),
    revoked_at: timestamp(),
  },
  {
    uniques: [{ name: 'house_invitations_token', on: ['token_hash'] }],
    checks: [
      { name: 'house_invitations_claimant', condition: 'claimed_by IS NULL OR claimed_at IS NOT NULL' },
      { name: 'house_invitations_settled', condition: 'claimed_at IS NULL OR revoked_at IS NULL' },
    ],
  },
)
