import { desc, replicate } from '../../replication-policy.ts'
import {
  arrayOf,
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  NO_UUIDS,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** What every kind of note has, behind its own key, owner and subject. */
export const noteBodyColumns = {
  content: text({ notNull: true }),
  content_plain: text(),
  /** The contacts that the text names: contactId, name, offset and length each. */
  mentions: jsonb({ notNull: true, default: EMPTY_LIST }),
  /** The same for companies, with companyId. */
  company_mentions: jsonb({ notNull: true, default: EMPTY_LIST }),
  /** Every id of the two lists above, once each, ascending. */
  tagged_ids: arrayOf(uuid(), { notNull: true, default: NO_UUIDS }),
  /** A list of texts. */
  labels: jsonb({ default: EMPTY_LIST }),
  parsed_date: timestamp(),
  entities: jsonb({ default: EMPTY_OBJECT }),
  pinned: boolean({ notNull: true, default: false }),
  /** False as soon as the user edits the assistant's text. */
  is_ai_generated: boolean({ notNull: true, default: false }),
  origin: text({ notNull: true, default: 'member' }),
  /** What the note rests on. */
  basis: text(),
  /** From the source. */
  quote: text(),
  source_ref: jsonb({ notNull: true, default: EMPTY_OBJECT }),
  observed_at: timestamp(),
  valid_until: timestamp(),
  state: text({ notNull: true, default: 'active' }),
  state_reason: text(),
  agent_run_id: uuid(),
  /** Goes up by one with every change. */
  sync_version: integer({ notNull: true, default: 1 }),
  created_at: timestamp({ notNull: true, default: NOW }),
  updated_at: timestamp({ notNull: true, default: CLOCK }),
} as const

/** A note about a person. */
export const contactNotes = defineTable(
  'contact_notes',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    ...noteBodyColumns,
  },
  { indexes: [{ name: 'contact_notes_user_contact_idx', on: ['user_id', 'contact_id', 'created_at'] }] },
)

/** A note about a company. */
export const companyNotes = defineTable(
  'company_notes',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    company_id: uuid({ notNull: true, references: toTable('global_companies', 'cascade') }),
    ...noteBodyColumns,
  },
  { indexes: [{ name: 'company_notes_user_company_idx', on: ['user_id', 'company_id', 'created_at'] }] },
)

const undelivered = [
  'origin',
  'basis',
  'quote',
  'source_ref',
  'observed_at',
  'valid_until',
  'state',
  'state_reason',
  'agent_run_id',
] as const

export const contactNotesReplication = replicate(contactNotes, {
  undelivered,
  localIndexes: [
    { columns: ['contact_id', desc('created_at'), desc('id')] },
    { columns: ['tagged_ids'], using: 'gin' },
  ],
})

export const companyNotesReplication = replicate(companyNotes, {
  undelivered,
  localIndexes: [
    { columns: ['company_id', desc('created_at'), desc('id')] },
    { columns: ['tagged_ids'], using: 'gin' },
  ],
})
