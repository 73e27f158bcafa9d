import {
  defineTable,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** The assistant's summary of the relationship with a contact. */
export const relationshipBriefs = defineTable(
  'relationship_briefs',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    body: text({ notNull: true }),
    facts: jsonb({ notNull: true }),
    sources: jsonb({ notNull: true }),
    input_hash: text({ notNull: true }),
    model: text({ notNull: true }),
    generated_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    uniques: [['user_id', 'workspace_id', 'contact_id']],
    indexes: [{ name: 'relationship_briefs_contact', on: ['contact_id'] }],
  },
)
