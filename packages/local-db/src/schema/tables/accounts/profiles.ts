import { defineTable, NOW, textOf, timestamp, uuid, varchar } from '../../table-declaration.ts'

/** An account. Every `user_id` of the schema is the `id` of one. */
export const profiles = defineTable('profiles', {
  id: uuid({ primaryKey: true }),
  name: varchar(255),
  timezone: varchar(50, { default: 'UTC' }),
  phone: varchar(50),
  job_title: varchar(255),
  linkedin_public_id: varchar(100),
  linkedin_disconnected_at: timestamp(),
  status: varchar(20, { notNull: true, default: 'approved' }),
  /** held until the account is admitted, then in. */
  invite_state: textOf(['held', 'in'], { notNull: true, default: 'held' }),
  connections_skipped_at: timestamp(),
  approved_at: timestamp(),
  onboarding_completed_at: timestamp(),
  terms_agreed_at: timestamp(),
  /** When the account had chosen its Top 20 people. */
  top20_setup_completed_at: timestamp(),
  default_groups_seeded_at: timestamp(),
  analytics_objected_at: timestamp(),
  /** Age of the cached company-enrichment check. */
  enrichment_check_cached_at: timestamp(),
  created_at: timestamp({ notNull: true, default: NOW }),
  updated_at: timestamp({ notNull: true, default: NOW }),
})
