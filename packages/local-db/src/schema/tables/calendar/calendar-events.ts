import { replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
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

/** An event of one of the user's calendars, as last read from its account. */
export const calendarEvents = defineTable(
  'calendar_events',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    connection_id: uuid({ notNull: true, references: toTable('provider_connections', 'cascade') }),
    provider_event_id: varchar(255, { notNull: true }),
    provider_calendar_id: varchar(255),
    ical_uid: varchar(255),
    /** The series that an occurrence belongs to. */
    recurring_event_id: varchar(255),
    title: text(),
    description: text(),
    location: text(),
    start_time: timestamp({ notNull: true }),
    end_time: timestamp({ notNull: true }),
    timezone: varchar(50, { notNull: true, default: 'UTC' }),
    is_all_day: boolean({ notNull: true, default: false }),
    is_recurring: boolean({ notNull: true, default: false }),
    recurrence_rule: text(),
    /** Whether it takes place; day views leave out cancelled and declined. */
    status: varchar(30, { notNull: true, default: 'confirmed' }),
    visibility: varchar(30, { notNull: true, default: 'public' }),
    /** Whether it blocks time: free, tentative, busy, oof or working_elsewhere. */
    show_as: varchar(20),
    organizer_email: varchar(255),
    organizer_contact_id: uuid(),
    is_self_organized: boolean({ notNull: true, default: false }),
    conference_url: text(),
    /** The service's name, for the join button. */
    conference_type: varchar(50),
    color: varchar(20),
    sync_eligible: boolean({ notNull: true, default: true }),
    /** The provider's whole answer, for diagnosis. */
    raw_data: jsonb(),
    provider_updated_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [['connection_id', 'provider_event_id']],
    indexes: [['user_id'], ['connection_id'], ['start_time'], ['user_id', 'start_time', 'end_time']],
  },
)

export const calendarEventsReplication = replicate(calendarEvents, {
  // raw_data is large, and provider_updated_at changes with every resync.
  undelivered: ['raw_data', 'provider_updated_at'],
  localIndexes: [{ columns: ['start_time', 'end_time', 'status'] }],
})

/** An address that is invited to an event. */
export const calendarEventAttendees = defineTable(
  'calendar_event_attendees',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    event_id: uuid({ notNull: true, references: toTable('calendar_events', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    email: varchar(255, { notNull: true }),
    name: varchar(255),
    contact_id: uuid(),
    /** accepted, declined, tentative or needs_action */
    response_status: varchar(30, { notNull: true, default: 'needs_action' }),
    is_optional: boolean({ notNull: true, default: false }),
    is_organizer: boolean({ notNull: true, default: false }),
    is_self: boolean({ notNull: true, default: false }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { uniques: [['event_id', 'email']], indexes: [['event_id'], ['email'], ['contact_id']] },
)

export const calendarEventAttendeesReplication = replicate(calendarEventAttendees, {
  localIndexes: [{ columns: ['event_id'] }],
})
