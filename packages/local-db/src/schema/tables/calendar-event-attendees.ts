import type { ReplicationPolicy } from '../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  RANDOM_UUID,
  sqlName,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../table-declaration.ts'

/** One invited address of one event. */
export const calendarEventAttendees = defineTable(
  'calendar_event_attendees',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    eventId: uuid({ notNull: true, references: toTable('calendar_events', 'cascade') }),
    workspaceId: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    email: varchar(255, { notNull: true }),
    name: varchar(255),
    contactId: uuid({ references: toTable('contacts', 'set null') }),
    responseStatus: varchar(30, { notNull: true, default: 'needs_action' }),
    isOptional: boolean({ notNull: true, default: false }),
    isOrganizer: boolean({ notNull: true, default: false }),
    isSelf: boolean({ notNull: true, default: false }),
    createdAt: timestamp({ notNull: true, default: CLOCK }),
  },
  { uniques: [{ columns: ['event_id', 'email'] }] },
)

export const calendarEventAttendeesReplication: ReplicationPolicy = {
  visibility: { kind: 'workspace' },
  conflict: { kind: 'last-write-wins' },
  watermarkColumn: 'created_at',
  payloadColumns: Object.keys(calendarEventAttendees.columns).map(sqlName),
  localIndexes: [{ columns: ['event_id'] }],
}
