import { replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  NOW,
  RANDOM_UUID,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A user's personal space, or a team's. */
export const workspaces = defineTable(
  'workspaces',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    name: varchar(255, { notNull: true }),
    owner_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    is_personal: boolean({ notNull: true, default: true }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [['owner_id']] },
)

/** Who belongs to a workspace. */
export const workspaceMembers = defineTable(
  'workspace_members',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    /** owner, admin or member */
    role: varchar(20, { notNull: true, default: 'member' }),
    invited_at: timestamp(),
    joined_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { uniques: [['workspace_id', 'user_id']], indexes: [['user_id']] },
)

/** Ties a row to its owner's membership: it goes when the user leaves the workspace. */
export const ownerMembership = (name: string) =>
  ({
    name,
    columns: ['workspace_id', 'user_id'],
    references: { table: 'workspace_members', columns: ['workspace_id', 'user_id'] },
    onDelete: 'cascade',
  }) as const

export const workspacesReplication = replicate(workspaces)

/** A changed role keeps its `created_at`, so the watermark doesn't show it. */
export const workspaceMembersReplication = replicate(workspaceMembers)
