import { replicate } from '../../replication-policy.ts'
import {
  arrayOf,
  bigint,
  CLOCK,
  defineTable,
  integer,
  jsonb,
  NO_UUIDS,
  ownerColumns,
  text,
  timestamp,
  uuid,
} from '../../table-declaration.ts'

/** How a user has laid out the home screen's tiles. */
export const homeBoards = defineTable(
  'home_boards',
  {
    /** Derived from owner, workspace and client. */
    id: uuid({ primaryKey: true }),
    ...ownerColumns,
    /** The client: web or ios. */
    host: text({ notNull: true, default: 'web' }),
    layout: jsonb({ notNull: true }),
    /** 1 or 2. */
    layout_version: integer({ notNull: true, default: 1 }),
    /** Goes up by one with every save. */
    revision: bigint({ notNull: true, default: 1 }),
    last_op_id: uuid(),
    recent_op_ids: arrayOf(uuid(), { notNull: true, default: NO_UUIDS }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { uniques: [{ name: 'home_boards_owner', on: ['user_id', 'workspace_id', 'host'] }] },
)

export const homeBoardsReplication = replicate(homeBoards, {
  visibleToOwner: 'user_id',
  localExcludedColumns: ['recent_op_ids'],
})
