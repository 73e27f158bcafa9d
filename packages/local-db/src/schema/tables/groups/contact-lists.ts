import { replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  integer,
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

/** A group of people. */
export const contactLists = defineTable(
  'contact_lists',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    name: varchar(255, { notNull: true }),
    /** # and six hexadecimal digits. */
    color: varchar(20),
    icon: varchar(50),
    type: varchar(30, { notNull: true, default: 'manual' }),
    /** computedGroupTags with top_20, vouch_circle, nurture or saved marks a group that the system keeps. */
    smart_rules: jsonb(),
    /** Lowest first. */
    sort_order: integer({ notNull: true, default: 0 }),
    version: integer({ notNull: true, default: 1 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
    /** Set while the group is a draft. */
    draft_at: timestamp(),
  },
  {
    indexes: [
      { name: 'contact_lists_user_id_idx', on: ['user_id'] },
      { name: 'contact_lists_user_name_uniq', on: ['user_id', 'name'], unique: true },
      { name: 'contact_lists_user_created_idx', on: ['user_id', 'created_at'] },
      { name: 'idx_contact_lists_sort', on: ['user_id', 'sort_order'] },
      { name: 'contact_lists_workspace_idx', on: ['workspace_id'] },
    ],
  },
)

/** A member of a group: a contact, a company, an address or a mail domain. */
export const contactListMembers = defineTable(
  'contact_list_members',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    list_id: uuid({ notNull: true, references: toTable('contact_lists', 'cascade') }),
    ...ownerColumns,
    /** contact, company, email or domain; it says which of the next four columns is set. */
    member_type: varchar(20, { notNull: true, default: 'contact' }),
    contact_id: uuid({ references: toTable('contacts', 'cascade') }),
    company_id: uuid({ references: toTable('global_companies', 'cascade') }),
    email: varchar(255),
    domain: varchar(255),
    /** How a meeting in person added the member: scan, card, add or debrief. */
    capture_source: text(),
    added_at: timestamp({ notNull: true, default: CLOCK }),
    version: integer({ notNull: true, default: 1 }),
  },
  {
    uniques: [{ name: 'contact_list_members_list_contact_idx', on: ['list_id', 'contact_id'] }],
    checks: [
      {
        name: 'contact_list_members_capture_source_check',
        condition: "capture_source IN ('scan', 'card', 'add', 'debrief')",
      },
    ],
    indexes: [
      { name: 'contact_list_members_contact_idx', on: ['contact_id'] },
      { name: 'contact_list_members_user_id_idx', on: ['user_id'] },
      { name: 'idx_clm_email', on: ['email'] },
      { name: 'idx_clm_domain', on: ['domain'] },
      { name: 'idx_clm_workspace', on: ['workspace_id'] },
    ],
  },
)

export const contactListsReplication = replicate(contactLists, { localExcludedColumns: ['draft_at'] })

export const contactListMembersReplication = replicate(contactListMembers, {
  watermarkColumn: 'added_at',
  localIndexes: [{ columns: ['contact_id'] }, { columns: ['list_id'] }],
})
