import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  jsonb,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A change on a contact's LinkedIn profile. It belongs to the user who keeps the contact. */
export const linkedinProfileChanges = defineTable(
  'linkedin_profile_changes',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    /** job, headline, bio, location or education, each also with the ending _change; promotion or role_change. */
    change_type: varchar(50, { notNull: true }),
    /** Before and after, for every kind but the job changes. */
    old_value: text(),
    new_value: text(),
    /** For job changes, as the three below. */
    old_title: text(),
    old_company: text(),
    new_title: text(),
    new_company: text(),
    /** Details: isPromotion, isLateralMove, jobChangeKind, addedSchools. */
    metadata: jsonb(),
    detected_at: timestamp({ notNull: true, default: CLOCK }),
    is_processed: boolean({ notNull: true, default: false }),
    processed_at: timestamp(),
  },
  { indexes: [['contact_id'], ['detected_at'], ['change_type'], ['is_processed', 'contact_id']] },
)

export const linkedinProfileChangesReplication = replicate(linkedinProfileChanges, {
  watermarkColumn: 'detected_at',
  localIndexes: [{ columns: ['contact_id', desc('detected_at'), desc('id')] }],
})
