import {
  arrayOf,
  bigint,
  boolean,
  CLOCK,
  defineTable,
  jsonb,
  NO_UUIDS,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  vector1536,
} from '../../table-declaration.ts'
import { noteBodyColumns } from '../notes-and-tasks/notes.ts'

/** A record of a set, in its order, matched to a person where that is possible. */
export const peopleListMembers = defineTable(
  'people_list_members',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    set_id: text({ notNull: true }),
    ...ownerColumns,
    record_id: text({ notNull: true }),
    /** The place in the set. */
    ordinal: bigint({ notNull: true }),
    name: text(),
    company: text(),
    linkedin_url: text(),
    /** A proposed match. */
    linkedin_candidate_url: text(),
    linkedin_rejected_url: text(),
    linkedin_lookup_job_id: uuid(),
    email: text(),
    phone: text(),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    match_confirmed: boolean({ notNull: true, default: false }),
    suggested_contact_ids: arrayOf(uuid(), { notNull: true, default: NO_UUIDS }),
    global_profile_id: uuid({ references: toTable('global_profiles', 'set null') }),
    discovered_profile_id: uuid({ references: toTable('discovered_profiles', 'set null') }),
    fields: jsonb({ notNull: true }),
    generation: uuid({ notNull: true }),
    last_read_at: timestamp({ notNull: true, default: CLOCK }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'people_list_members_owner_key', on: ['id', 'user_id', 'workspace_id'] },
      { name: 'people_list_members_record', on: ['set_id', 'record_id'] },
    ],
    foreignKeys: [
      {
        name: 'people_list_members_owner',
        columns: ['set_id', 'user_id', 'workspace_id'],
        references: { table: 'people_sets', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [{ name: 'people_list_members_order', on: ['set_id', 'ordinal', 'id'] }],
  },
)

/** The text of one field of a member. */
export const peopleListCells = defineTable(
  'people_list_cells',
  {
    member_id: uuid({ notNull: true }),
    user_id: uuid({ notNull: true }),
    workspace_id: uuid({ notNull: true }),
    field_path: text({ notNull: true }),
    content: text({ notNull: true }),
    content_hash: text({ notNull: true }),
    embedding: vector1536(),
    embedding_model: text(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    primaryKey: ['member_id', 'field_path'],
    foreignKeys: [
      {
        name: 'people_list_cells_owner',
        columns: ['member_id', 'user_id', 'workspace_id'],
        references: { table: 'people_list_members', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
  },
)

/** A named value for a contact within a set. */
export const peopleListFields = defineTable(
  'people_list_fields',
  {
    set_id: text({ notNull: true, references: toTable('people_sets', 'cascade') }),
    ...ownerColumns,
    name: text({ notNull: true }),
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    value: text({ notNull: true }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    primaryKey: ['set_id', 'name', 'contact_id'],
    indexes: [{ name: 'people_list_fields_owner', on: ['user_id', 'workspace_id', 'set_id'] }],
  },
)

/** A note about a member. */
export const peopleListNotes = defineTable(
  'people_list_notes',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    user_id: uuid({ notNull: true }),
    workspace_id: uuid({ notNull: true }),
    list_member_id: uuid({ notNull: true }),
    ...noteBodyColumns,
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'people_list_notes_owner_key', on: ['id', 'user_id', 'workspace_id'] }],
    foreignKeys: [
      {
        name: 'people_list_notes_owner',
        columns: ['list_member_id', 'user_id', 'workspace_id'],
        references: { table: 'people_list_members', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [{ name: 'people_list_notes_member', on: ['user_id', 'list_member_id', 'created_at'] }],
  },
)
