import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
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

/** A task, which users see as a reminder. */
export const tasks = defineTable(
  'tasks',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    title: varchar(500, { notNull: true }),
    description: text(),
    /** todo, in_progress, waiting, completed or cancelled */
    status: varchar(30, { notNull: true, default: 'todo' }),
    /** none, low, medium, high or urgent */
    priority: varchar(20, { notNull: true, default: 'none' }),
    completed: boolean({ notNull: true, default: false }),
    completed_at: timestamp(),
    due_at: timestamp(),
    unified_contact_id: uuid({ references: toTable('contacts', 'set null') }),
    company_id: uuid({ references: toTable('global_companies', 'set null') }),
    linked_entity_type: varchar(50),
    linked_entity_id: uuid(),
    /** A task that has one repeats. */
    recurrence_rule: text(),
    reminder: jsonb(),
    recurrence_parent_id: uuid(),
    ai_suggestion: text(),
    ai_priority: varchar(20),
    section: varchar(100),
    /** Highest first. */
    sort_order: integer({ notNull: true, default: 0 }),
    source: varchar(50),
    source_id: uuid(),
    delegated_to: varchar(255),
    /** A list of texts. */
    labels: jsonb({ default: EMPTY_LIST }),
    /** As in a note. */
    mentions: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Goes up by one with every change. */
    sync_version: integer({ notNull: true, default: 1 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      ['user_id', 'status', 'due_at'],
      ['user_id', 'unified_contact_id'],
      ['user_id', 'company_id'],
      ['user_id', 'sort_order'],
      ['user_id', 'linked_entity_type', 'linked_entity_id'],
      ['user_id', 'source', 'source_id'],
    ],
  },
)

export const tasksReplication = replicate(tasks, {
  undelivered: ['reminder'],
  localIndexes: [{ columns: ['completed', desc('sort_order'), desc('created_at')] }],
})
