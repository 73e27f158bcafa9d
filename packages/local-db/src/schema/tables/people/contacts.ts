import { desc, replicate } from '../../replication-policy.ts'
import {
  arrayOf,
  boolean,
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  jsonb,
  NOW,
  NO_UUIDS,
  numeric,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A person whom a user keeps in a workspace. One row stands for the user. */
export const contacts = defineTable(
  'contacts',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    full_name: varchar(255, { notNull: true }),
    first_name: text(),
    last_name: text(),
    photo_url: text(),
    /** Single fields that the user set by hand, by name. */
    field_overrides: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    current_title: varchar(255),
    current_company_name: varchar(255),
    current_company_gid: uuid({ references: toTable('global_companies', 'set null') }),
    /** Further companies of the catalog that the person belongs to. */
    other_company_gids: arrayOf(uuid(), { notNull: true, default: NO_UUIDS }),
    headline: text(),
    bio: text(),
    location_city: text(),
    location_country: text(),
    /** As written; shown rather than city and country. */
    location_name: text(),
    latitude: numeric(10, 8),
    longitude: numeric(11, 8),
    geocoded_at: timestamp(),
    linkedin_public_id: varchar(100),
    linkedin_url: text(),
    global_profile_id: uuid({ references: toTable('global_profiles', 'set null') }),
    /** manual, linkedin_import or discovery. A lead from the last two is outside the network. */
    data_source: varchar(50, { notNull: true, default: 'manual' }),
    linkedin_last_synced_at: timestamp(),
    /** connection or lead */
    relationship_type: varchar(50, { notNull: true, default: 'lead' }),
    /** How the user came to know the person, in free text. */
    relationship_origin: varchar(255),
    outreach_status: varchar(50, { default: 'Uncontacted' }),
    primary_email: varchar(255),
    work_email: varchar(255),
    personal_email: varchar(255),
    email_verified: boolean({ default: false }),
    email_verified_at: timestamp(),
    /** manual when the user typed the address. */
    email_source: varchar(50),
    phone_number: varchar(50),
    phone_type: varchar(20),
    /** The latest contact in either direction. */
    last_touch_at: timestamp(),
    last_inbound_at: timestamp(),
    last_outbound_at: timestamp(),
    /** email, linkedin, whatsapp, calendar, note or manual */
    last_touch_channel: varchar(30),
    ai_summary: text(),
    ai_summary_updated_at: timestamp(),
    pet_name: varchar(100),
    /** What the user wants remembered about the person. */
    custom_memory: jsonb({ default: EMPTY_OBJECT }),
    /** Names of the groups that the server derives. */
    computed_groups: jsonb(),
    computed_smart_groups: jsonb(),
    next_followup_date: timestamp(),
    /** Hidden from all lists. */
    is_archived: boolean({ notNull: true, default: false }),
    archived_at: timestamp(),
    archived_reason: varchar(100),
    /** The row of the user. */
    is_self: boolean({ notNull: true, default: false }),
    /** The contact who made the introduction. */
    referred_by_id: uuid(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      ['user_id'],
      ['user_id', 'linkedin_public_id'],
      ['primary_email'],
      ['work_email'],
      ['personal_email'],
      ['user_id', 'relationship_type'],
      ['user_id', 'next_followup_date'],
      ['user_id', 'last_touch_at'],
      ['user_id', 'is_archived'],
      { name: 'contacts_one_self_per_user', on: ['user_id'], unique: true, where: 'is_self' },
      ['global_profile_id'],
      { name: 'contacts_workspace_idx', on: ['workspace_id'] },
      { name: 'contacts_current_company_gid_idx', on: ['current_company_gid'] },
      { name: 'contacts_geocoded_idx', on: ['workspace_id'] },
    ],
  },
)

export const contactsReplication = replicate(contacts, {
  undelivered: ['linkedin_last_synced_at', 'email_verified_at', 'email_source', 'ai_summary_updated_at'],
  localExcludedColumns: ['field_overrides'],
  payloadMoves: [
    ['latitude', 'referred_by_id'],
    ['longitude', 'latitude'],
    ['geocoded_at', 'longitude'],
  ],
  localIndexes: [
    // The people directory, in its order.
    {
      columns: [
        'user_id',
        'workspace_id',
        { expression: 'last_touch_at', sourceColumns: ['last_touch_at'], order: 'desc', nulls: 'last' },
        'full_name',
        'id',
      ],
      where: 'is_archived = false AND is_self = false',
    },
    { columns: ['is_archived', 'is_self', desc('last_touch_at')] },
    { columns: ['last_touch_at'], where: 'last_touch_at IS NOT NULL' },
    // The people of a company.
    { columns: ['current_company_gid', desc('last_touch_at')] },
    { columns: ['other_company_gids'], using: 'gin' },
    // A person's page by their LinkedIn address.
    { columns: [{ expression: 'lower(linkedin_public_id)', sourceColumns: ['linkedin_public_id'] }] },
    // The map.
    { columns: ['latitude', 'longitude'], where: 'latitude IS NOT NULL AND longitude IS NOT NULL' },
  ],
})
