import {
  CLOCK,
  defineTable,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** Ties an item of one of the user's stores to a person. */
export const personItemLinks = defineTable(
  'person_item_links',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** Where the item is kept. */
    store: text({ notNull: true }),
    item_id: uuid({ notNull: true }),
    contact_id: uuid({ references: toTable('contacts', 'cascade') }),
    source: text({ notNull: true }),
    matched_name: text(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    confirmed_at: timestamp(),
  },
  {
    indexes: [
      {
        name: 'person_item_links_item_contact',
        on: ['user_id', 'workspace_id', 'store', 'item_id', 'contact_id'],
        unique: true,
      },
      {
        name: 'person_item_links_contact',
        on: ['user_id', 'workspace_id', 'contact_id'],
        where: 'contact_id IS NOT NULL',
      },
    ],
  },
)
