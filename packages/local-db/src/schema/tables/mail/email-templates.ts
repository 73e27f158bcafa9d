/*
 * Declares the table of message templates and passes it on for replication. An insert that names
 * neither use_case nor channel gets 'Custom' and 'email', and both counters start at 0. No unique
 * rule covers name, so one user can have two templates with the same name.
 */
import { replicate } from '../../replication-policy.ts'
import {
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
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A message template. */
export const emailTemplates = defineTable(
  'email_templates',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    name: varchar(255, { notNull: true }),
    subject: text({ notNull: true }),
    body: text({ notNull: true }),
    variables: jsonb({ default: EMPTY_LIST }),
    use_case: varchar(50, { notNull: true, default: 'Custom' }),
    channel: varchar(30, { notNull: true, default: 'email' }),
    times_used: integer({ notNull: true, default: 0 }),
    total_responses: integer({ notNull: true, default: 0 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [['user_id'], ['channel'], { name: 'email_templates_workspace_idx', on: ['workspace_id'] }] },
)

/**
 * The list in variables may arrive as null, since its default fills only an omitted value.
 */
export const emailTemplatesReplication = replicate(emailTemplates)
