import {
  boolean,
  defineTable,
  integer,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A read of the connections that the user shares with a member. */
export const linkedinMutualReads = defineTable(
  'linkedin_mutual_reads',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    account_urn: text({ notNull: true }),
    /** The member. */
    anchor_urn: text({ notNull: true }),
    /** How it was read. */
    strategy: text({ notNull: true }),
    keywords: text({ notNull: true, default: '' }),
    reported_total: integer(),
    pages_read: smallint({ notNull: true, default: 0 }),
    complete: boolean({ notNull: true, default: false }),
    first_read_at: timestamp({ notNull: true, default: NOW }),
    last_read_at: timestamp({ notNull: true, default: NOW }),
    stale_after: timestamp({ notNull: true }),
    last_job_id: uuid(),
  },
  { uniques: [['user_id', 'workspace_id', 'account_urn', 'anchor_urn', 'strategy', 'keywords']] },
)

/** A connection between two members, found by such a read. */
export const linkedinMutualEdges = defineTable(
  'linkedin_mutual_edges',
  {
    ...ownerColumns,
    account_urn: text({ notNull: true }),
    a_urn: text({ notNull: true }),
    b_urn: text({ notNull: true }),
    first_seen_at: timestamp({ notNull: true }),
    last_seen_at: timestamp({ notNull: true }),
    last_read_id: uuid({ notNull: true, references: toTable('linkedin_mutual_reads', 'cascade') }),
    state: text({ notNull: true, default: 'seen' }),
    not_seen_since: timestamp(),
  },
  {
    primaryKey: ['user_id', 'workspace_id', 'account_urn', 'a_urn', 'b_urn'],
    indexes: [
      { name: 'linkedin_mutual_edges_b', on: ['user_id', 'workspace_id', 'b_urn'], where: "state = 'seen'" },
      { name: 'linkedin_mutual_edges_a', on: ['user_id', 'workspace_id', 'a_urn'], where: "state = 'seen'" },
      { name: 'linkedin_mutual_edges_read', on: ['last_read_id'] },
      { name: 'linkedin_mutual_edges_account', on: ['account_urn', 'user_id'] },
      { name: 'linkedin_mutual_edges_connection', on: ['a_urn'], where: "state = 'seen'" },
    ],
  },
)
