import {
  arrayOf,
  boolean,
  defineTable,
  integer,
  jsonb,
  NOW,
  NO_TEXTS,
  numeric,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
  vector1536,
} from '../../table-declaration.ts'

/** The catalog of LinkedIn members that all users share. */
export const globalProfiles = defineTable(
  'global_profiles',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    /** It can change, and go to another member. */
    linkedin_public_id: varchar(100, { notNull: true }),
    /** The member's lasting identity. */
    linkedin_fsd_urn: varchar(200, { unique: true }),
    full_name: varchar(255),
    first_name: text(),
    last_name: text(),
    headline: text(),
    bio: text(),
    photo_url: text(),
    photo_url_hd: text(),
    background_image_url: text(),
    location: varchar(255),
    location_city: text(),
    location_country: text(),
    location_region: text(),
    country_code: varchar(10),
    timezone: varchar(50),
    latitude: numeric(10, 8),
    longitude: numeric(11, 8),
    geocoded_at: timestamp(),
    current_company_name: varchar(255),
    current_company_linkedin_id: varchar(100),
    current_company_urn: varchar(100),
    current_company_gid: uuid({ references: toTable('global_companies', 'set null') }),
    current_company_website: text(),
    current_company_industry: text(),
    current_company_size: varchar(50),
    current_title: varchar(255),
    industry_name: varchar(255),
    seniority_level: varchar(50),
    past_experience: jsonb(),
    education: jsonb(),
    skills: jsonb(),
    languages: jsonb(),
    certifications: jsonb(),
    volunteer: jsonb(),
    /** Only what the profile itself says. */
    self_identification: jsonb(),
    /** As read from LinkedIn. */
    raw_voyager_data: jsonb(),
    embedding: vector1536(),
    embedding_updated_at: timestamp(),
    enrichment_source: varchar(50),
    persona: varchar(50),
    intent_affinities: arrayOf(text(), { notNull: true, default: NO_TEXTS }),
    /** The classification failed for good. */
    persona_classify_failed_at: timestamp(),
    enrichment_version: integer({ default: 1 }),
    enriched_at: timestamp(),
    refresh_due_at: timestamp(),
    enrichment_claim_token: uuid(),
    enrichment_locked_at: timestamp(),
    enrichment_locked_by: varchar(100),
    /** After a failure, the earliest next attempt. */
    enrichment_retry_after: timestamp(),
    /** The account of the person, if there is one. */
    zenqo_user_id: uuid({ references: toTable('profiles', 'set null') }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    indexes: [
      ['linkedin_public_id'],
      ['linkedin_fsd_urn'],
      ['enriched_at'],
      ['enrichment_locked_at'],
      ['current_company_gid'],
      ['zenqo_user_id'],
      ['updated_at'],
    ],
  },
)

/** One entry of a profile, a position or a school, in a form that can be searched. */
export const profileFacts = defineTable(
  'profile_facts',
  {
    global_profile_id: uuid({ notNull: true, references: toTable('global_profiles', 'cascade') }),
    kind: text({ notNull: true }),
    ordinal: integer({ notNull: true }),
    name: text({ notNull: true }),
    /** The name in the form in which it is compared; title_key too. */
    name_key: text({ notNull: true }),
    ref_id: text(),
    title: text(),
    title_key: text(),
    degree: text(),
    field_of_study: text(),
    start_year: smallint(),
    start_month: smallint(),
    end_year: smallint(),
    end_month: smallint(),
    is_current: boolean({ notNull: true }),
    source_field: text({ notNull: true }),
    indexed_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    primaryKey: ['global_profile_id', 'kind', 'ordinal'],
    indexes: [
      { name: 'profile_facts_name_key', on: ['kind', 'name_key'] },
      {
        name: 'profile_facts_ref_id',
        on: ['kind', { expression: 'public.profile_fact_ref_key(ref_id)' }],
        where: 'ref_id IS NOT NULL',
      },
    ],
    functions: [
      `
CREATE OR REPLACE FUNCTION public.profile_fact_ref_key(ref_id text) RETURNS text
LANGUAGE sql IMMUTABLE PARALLEL SAFE RETURN lower(btrim(ref_id));
`,
    ],
  },
)

/** Profiles whose facts are written. */
export const profileFactsIndexed = defineTable('profile_facts_indexed', {
  global_profile_id: uuid({ primaryKey: true, references: toTable('global_profiles', 'cascade') }),
  indexed_at: timestamp({ notNull: true }),
})

/** One row: whether facts are being written. */
export const profileFactsControl = defineTable('profile_facts_control', {
  singleton: boolean({ primaryKey: true, default: true }),
  writing: boolean({ notNull: true, default: false }),
  writing_since: timestamp(),
})
