import {
  CLOCK,
  defineTable,
  EMPTY_LIST,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  real,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A person whom the assistant found for a user, and who is no contact yet. */
export const discoveredProfiles = defineTable(
  'discovered_profiles',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    global_profile_id: uuid({ notNull: true, references: toTable('global_profiles', 'cascade') }),
    /** sdui, with the user's own LinkedIn, or webintel, from the web. */
    source: varchar(20, { notNull: true }),
    query_context: varchar(500),
    /** Such as 2nd. */
    degree: varchar(10),
    mutual_evidence: jsonb({ notNull: true, default: EMPTY_LIST }),
    citations: jsonb(),
    why_now: text(),
    fit_score: real(),
    why_them: text(),
    /** active, graduated once a contact, or dismissed. */
    status: varchar(20, { notNull: true, default: 'active' }),
    graduated_contact_id: uuid({ references: toTable('contacts', 'set null') }),
    discovered_at: timestamp({ notNull: true, default: CLOCK }),
    last_seen_at: timestamp({ notNull: true, default: CLOCK }),
    dismissed_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'discovered_profiles_workspace_user_profile_uq', on: ['workspace_id', 'user_id', 'global_profile_id'] },
    ],
    indexes: [
      { name: 'discovered_profiles_workspace_user_status_idx', on: ['workspace_id', 'user_id', 'status'] },
      { name: 'discovered_profiles_global_profile_idx', on: ['global_profile_id'] },
      { name: 'discovered_profiles_graduated_contact_idx', on: ['graduated_contact_id'] },
    ],
  },
)
