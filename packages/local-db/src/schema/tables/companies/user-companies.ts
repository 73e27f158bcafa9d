import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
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

/** A company of the catalog in a user's list. */
export const userCompanies = defineTable(
  'user_companies',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    global_company_id: uuid({ notNull: true, references: toTable('global_companies', 'cascade') }),
    /** The user's contacts who work there. */
    contact_count: integer({ notNull: true, default: 0 }),
    /** The user's contacts who used to. */
    alumni_count: integer({ notNull: true, default: 0 }),
    is_watchlisted: boolean({ notNull: true, default: false }),
    /** A list of texts. */
    tags: jsonb(),
    last_signal_at: timestamp(),
    /** Copied from the catalog, with the three below: the mirror has no catalog. */
    company_name: varchar(255),
    logo_url: text(),
    industry: varchar(255),
    website: text(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [['user_id', 'global_company_id']],
    indexes: [['user_id'], ['global_company_id'], ['user_id', 'contact_count']],
  },
)

export const userCompaniesReplication = replicate(userCompanies, {
  localIndexes: [
    // The company list, in its order.
    {
      columns: [
        'user_id',
        'workspace_id',
        desc('is_watchlisted'),
        desc('contact_count'),
        { expression: 'company_name', sourceColumns: ['company_name'], nulls: 'last' },
        'id',
      ],
    },
    { columns: [desc('is_watchlisted'), desc('contact_count'), 'company_name'] },
    { columns: ['global_company_id'] },
  ],
})
