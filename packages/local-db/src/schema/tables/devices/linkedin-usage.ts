import { boolean, date, defineTable, integer, jsonb, ownerColumns, text, timestamp } from '../../table-declaration.ts'

/** Cache of people-search result pages. */
export const linkedinSearchPages = defineTable(
  'linkedin_search_pages',
  {
    ...ownerColumns,
    account_urn: text({ notNull: true }),
    fingerprint: text({ notNull: true }),
    reported_total: integer(),
    people: jsonb({ notNull: true }),
    read_at: timestamp({ notNull: true }),
    fresh_until: timestamp({ notNull: true }),
  },
  { primaryKey: ['user_id', 'workspace_id', 'account_urn', 'fingerprint'] },
)

/** Monthly usage of a LinkedIn account. */
export const linkedinAccountUsage = defineTable(
  'linkedin_account_usage',
  {
    ...ownerColumns,
    account_urn: text({ notNull: true }),
    month: date({ notNull: true }),
    search_ops: integer({ notNull: true, default: 0 }),
    profile_reads: integer({ notNull: true, default: 0 }),
    limit_hit_at: timestamp(),
    premium: boolean(),
  },
  { primaryKey: ['user_id', 'workspace_id', 'account_urn', 'month'] },
)
