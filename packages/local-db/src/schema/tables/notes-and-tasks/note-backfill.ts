import { CLOCK, defineTable, ownerColumns, text, timestamp } from '../../table-declaration.ts'

/** Progress of importing notes from connected MCP servers. */
export const mcpNoteBackfill = defineTable(
  'mcp_note_backfill',
  {
    ...ownerColumns,
    state: text({ notNull: true, default: 'pending' }),
    cursor: text(),
    since: timestamp(),
    started_at: timestamp(),
    finished_at: timestamp(),
    error_reason: text(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { primaryKey: ['user_id', 'workspace_id'] },
)
