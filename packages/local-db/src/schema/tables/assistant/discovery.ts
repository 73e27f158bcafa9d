/*
 * Declares a request for people and the people found for it, with the replication rules of both
 * tables. A match repeats the owner columns of its need, and the three-column foreign key onto
 * discovery_needs_owner_key makes the database refuse a match whose owner differs from that of its
 * need. A person can appear under several needs but once under each, so finding someone again has
 * to update the existing row. Deleting a need or the discovered profile deletes the match, while
 * deleting a mission, conversation or intent just clears the link on the need. Partial unique
 * indexes let a mission or run belong to one need at most, and leave needs without one unlimited.
 */
import { desc, replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  EMPTY_LIST,
  integer,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  real,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A user's request to find people. */
export const discoveryNeeds = defineTable(
  'discovery_needs',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    mission_id: uuid({ references: toTable('agent_discovery_missions', 'set null') }),
    conversation_id: uuid({ references: toTable('chat_conversations', 'set null') }),
    intent_id: uuid({ references: toTable('intents', 'set null') }),
    origin: text({ notNull: true }),
    statement: text({ notNull: true }),
    /** A list. */
    requirements: jsonb({ notNull: true, default: EMPTY_LIST }),
    place: text(),
    network: jsonb(),
    /** How many people. */
    wanted: integer({ notNull: true }),
    search_state: jsonb(),
    status: text({ notNull: true, default: 'active' }),
    plan: jsonb(),
    surface: text(),
    run_id: uuid(),
    kept_at: timestamp(),
    last_engaged_at: timestamp(),
    reconfirm_asked_at: timestamp(),
    run_count: integer({ notNull: true, default: 0 }),
    last_run_at: timestamp(),
    shown_scanned_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'discovery_needs_owner_key', on: ['id', 'user_id', 'workspace_id'] }],
    indexes: [
      { name: 'discovery_needs_run_idx', on: ['run_id'], unique: true, where: 'run_id IS NOT NULL' },
      { name: 'discovery_needs_mission_idx', on: ['mission_id'], unique: true, where: 'mission_id IS NOT NULL' },
      {
        name: 'discovery_needs_owner_recent_idx',
        on: ['user_id', 'workspace_id', { column: 'updated_at', order: 'desc' }],
      },
      { name: 'discovery_needs_conversation_idx', on: ['conversation_id'], where: 'conversation_id IS NOT NULL' },
      { name: 'discovery_needs_intent_idx', on: ['intent_id'], where: 'intent_id IS NOT NULL' },
    ],
  },
)

/** A person found for a need. */
export const discoveryMatches = defineTable(
  'discovery_matches',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    need_id: uuid({ notNull: true }),
    ...ownerColumns,
    discovered_profile_id: uuid({ notNull: true, references: toTable('discovered_profiles', 'cascade') }),
    name: text({ notNull: true }),
    headline: text(),
    location: text(),
    degree: text(),
    profile_url: text(),
    photo_url: text(),
    tier: text({ notNull: true }),
    /** How well the person answers the need. */
    fit: real(),
    verdicts: jsonb({ notNull: true, default: EMPTY_LIST }),
    evidence: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** How the user can reach the person. */
    route: jsonb(),
    shared_top20: jsonb({ notNull: true, default: EMPTY_LIST }),
    state: text({ notNull: true, default: 'new' }),
    dismiss_reason: text(),
    judge_model: text(),
    intro_draft_id: uuid(),
    intro_draft_revision: integer(),
    intro_message_id: uuid(),
    intro_asked_at: timestamp(),
    first_seen_at: timestamp({ notNull: true, default: CLOCK }),
    last_seen_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'discovery_matches_need_person_key', on: ['need_id', 'discovered_profile_id'] }],
    foreignKeys: [
      {
        name: 'discovery_matches_need_owner_fk',
        columns: ['need_id', 'user_id', 'workspace_id'],
        references: { table: 'discovery_needs', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [
      { name: 'discovery_matches_owner_need_idx', on: ['user_id', 'workspace_id', 'need_id', 'state'] },
      { name: 'discovery_matches_person_idx', on: ['discovered_profile_id'] },
      {
        name: 'discovery_matches_intro_draft_idx',
        on: ['user_id', 'workspace_id', 'intro_draft_id'],
        where: 'intro_draft_id IS NOT NULL',
      },
    ],
  },
)

/** State of the search. */
export const DISCOVERY_NEED_SERVER_ONLY_COLUMNS = [
  'plan',
  'surface',
  'run_id',
  'kept_at',
  'last_engaged_at',
  'reconfirm_asked_at',
  'run_count',
  'last_run_at',
  'shown_scanned_at',
] as const

/**
 * Columns are withheld in two separate ways: mission_id and search_state are named as undelivered,
 * while the nine columns about running the search are excluded from the local table. No column is
 * in both lists, and a new one that describes the progress of a search has to be added to one of
 * them to be withheld. The local index follows discovery_needs_owner_recent_idx, newest first, and
 * adds id so that two needs updated at the same instant keep a fixed order.
 */
export const discoveryNeedsReplication = replicate(discoveryNeeds, {
  visibleToOwner: 'user_id',
  undelivered: ['mission_id', 'search_state'],
  localExcludedColumns: DISCOVERY_NEED_SERVER_ONLY_COLUMNS,
  localIndexes: [{ columns: ['user_id', 'workspace_id', desc('updated_at'), 'id'] }],
})

/**
 * All four intro columns are withheld, but not in the same way: the revision of the draft is
 * undelivered, the other three are excluded locally. The local index serves a lookup by owner,
 * need and state, such as the rows of one need that are still 'new', and returns them in order of
 * id. fit is not part of it, so a list ranked by fit has to be sorted after the lookup.
 */
export const discoveryMatchesReplication = replicate(discoveryMatches, {
  visibleToOwner: 'user_id',
  undelivered: ['intro_draft_revision'],
  localExcludedColumns: ['intro_draft_id', 'intro_message_id', 'intro_asked_at'],
  localIndexes: [{ columns: ['user_id', 'workspace_id', 'need_id', 'state', 'id'] }],
})
