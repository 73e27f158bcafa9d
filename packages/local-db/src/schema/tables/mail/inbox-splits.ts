import { replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A tab of the inbox. */
export const inboxSplits = defineTable(
  'inbox_splits',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** For a built-in tab its name: needs_you, important, calendar, other, waiting, news, team or vip. */
    slug: varchar(80, { notNull: true }),
    name: varchar(120, { notNull: true }),
    /** system for the settings of a built-in tab, query for the user's own. */
    kind: varchar(20, { notNull: true, default: 'query' }),
    /** Equals the slug of a built-in tab, and is null for others. */
    category: varchar(20),
    /** The rule of the user's own tab. */
    definition: text(),
    /** Lower-case domains, for the team tab. */
    sender_domains: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Lower-case addresses, for the vip tab. */
    sender_emails: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Goes up by one with every save. */
    revision: integer({ notNull: true, default: 1 }),
    /** Lowest first. */
    position: integer({ notNull: true, default: 100 }),
    enabled: boolean({ notNull: true, default: true }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'inbox_splits_user_workspace_slug_uniq', on: ['user_id', 'workspace_id', 'slug'] }],
    checks: [{ condition: "kind IN ('system', 'query')" }],
    indexes: [
      { name: 'inbox_splits_user_position_idx', on: ['user_id', 'position'] },
      { name: 'inbox_splits_workspace_idx', on: ['workspace_id'] },
    ],
  },
)

export const inboxSplitsReplication = replicate(inboxSplits, { visibleToOwner: 'user_id' })
