import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A change in the user's network. */
export const feedEvents = defineTable(
  'feed_events',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** What `feed/feed-item.ts` can show; others are kept and not shown. */
    event_type: varchar(50, { notNull: true }),
    title: text({ notNull: true }),
    description: text(),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    company_id: uuid({ references: toTable('global_companies', 'set null') }),
    /** Copied from the catalog, like the logo: the mirror has no catalog. */
    company_name: varchar(255),
    company_logo_url: text(),
    /** The writer's key, unique for the user. */
    source_id: varchar(255, { notNull: true }),
    /** The details, by event type. */
    event_data: jsonb(),
    is_read: boolean({ notNull: true, default: false }),
    is_pinned: boolean({ notNull: true, default: false }),
    is_dismissed: boolean({ notNull: true, default: false }),
    expires_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [['user_id', 'source_id']],
    checks: [{ condition: '(company_id IS NULL) = (company_name IS NULL)' }],
    indexes: [
      ['user_id'],
      ['user_id', 'created_at'],
      ['event_type'],
      ['contact_id'],
      ['company_id'],
      ['expires_at'],
      ['user_id', 'is_dismissed', 'created_at'],
      ['user_id', 'updated_at'],
    ],
  },
)

export const feedEventsReplication = replicate(feedEvents, {
  localIndexes: [
    // The feed, in its order.
    { columns: ['is_dismissed', desc('is_pinned'), desc('created_at')], where: 'is_dismissed = false' },
    { columns: ['contact_id', 'is_dismissed', desc('created_at')] },
  ],
})
