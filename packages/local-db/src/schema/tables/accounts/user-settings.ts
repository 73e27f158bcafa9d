import {
  defineTable,
  integer,
  jsonb,
  NOW,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A user's preferences. */
export const userSettings = defineTable(
  'user_settings',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    user_id: uuid({ notNull: true, unique: true, references: toTable('profiles', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    agent_preferences: jsonb(),
    /** manual, or automatic to follow the device. */
    timezone_mode: varchar(12, { notNull: true, default: 'manual' }),
    daily_task_limit: integer({ notNull: true, default: 5 }),
    theme: varchar(20, { notNull: true, default: 'light' }),
    timezone: varchar(50),
    email_signature: text(),
    email_from: varchar(255),
    notifications: jsonb({
      default: { sql: '\'{"email":true,"desktop":true,"tasks":true,"campaigns":true}\'::jsonb' },
    }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [['user_id']] },
)
