/*
 * Compares the generated mirror SQL word for word, using a made-up table whose columns and policy
 * options cover quoting, defaults, left-out columns and indexes in one go. The last test also
 * reads index names from the default registry, so it depends on the real declarations of three
 * tables too.
 */
import { expect, test } from 'vitest'
import { generateReplicatedSchema } from './mirror-schema.ts'
import { desc, replicate } from './replication-policy.ts'
import {
  arrayOf,
  bigserial,
  boolean,
  bytea,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  enumOf,
  integer,
  jsonb,
  numeric,
  text,
  timestamp,
  uuid,
  varchar,
} from './table-declaration.ts'

const mood = { name: 'mood', values: ['calm', "can't say"] } as const
const cats = defineTable('cats', {
  id: bigserial({ primaryKey: true }),
  owner_id: uuid({ notNull: true }),
  name: varchar(40, { notNull: true, default: "O'Malley" }),
  mood: enumOf(mood, { notNull: true, default: 'calm' }),
  weight: numeric(4, 2),
  toys: arrayOf(text(), { default: EMPTY_LIST }),
  habits: jsonb({ notNull: true, default: { json: { naps: ["it's noon"] } } }),
  is_asleep: boolean({ notNull: true, default: true }),
  lives_left: integer({ notNull: true, default: 9 }),
  chip_code: bytea(),
  created_at: timestamp({ notNull: true, default: CLOCK }),
})
/**
 * `chip_code` leaves both the table and the payload, whereas `lives_left` leaves only the payload
 * and keeps its column.
 */
const policy = replicate(cats, {
  undelivered: ['lives_left'],
  localExcludedColumns: ['chip_code'],
  payloadMoves: [['mood', 'weight']],
  localIndexes: [
    { columns: ['owner_id', desc('created_at')], where: 'is_asleep' },
    { columns: [{ expression: 'lower(name)', sourceColumns: ['name'], nulls: 'last' }] },
  ],
})

test('a mirrored table keeps types and defaults, and requires only what is delivered', () => {
  // `lives_left` loses its NOT NULL because a delivered row comes without it. The counter `id`
  // becomes a plain bigint with no default, and `toys` gets no DEFAULT clause for its empty list.
  expect(generateReplicatedSchema([policy]).tableManifest['cats']).toBe(`CREATE TABLE IF NOT EXISTS "cats" (
  "id" bigint PRIMARY KEY,
  "owner_id" uuid NOT NULL,
  "name" varchar(40) NOT NULL DEFAULT 'O''Malley',
  "mood" "mood" NOT NULL DEFAULT 'calm',
  "weight" numeric(4,2),
  "toys" text[],
  "habits" jsonb NOT NULL DEFAULT '{"naps":["it''s noon"]}'::jsonb,
  "is_asleep" boolean NOT NULL DEFAULT TRUE,
  "lives_left" integer DEFAULT 9,
  "created_at" timestamp with time zone NOT NULL DEFAULT clock_timestamp()
);`)
  // The move takes `mood` out of its place before `weight` and puts it back right after it, so
  // positions 2 to 5 change from name, mood, weight, toys.
  expect(policy.payloadColumns.slice(2, 6)).toEqual(['name', 'weight', 'mood', 'toys'])
})

test('a column that the mirror cannot hold must be excluded', () => {
  // Without options nothing is excluded, so `chip_code` reaches the renderer, which throws instead
  // of dropping the column silently.
  expect(() => generateReplicatedSchema([replicate(cats)])).toThrow(
    'unhandled column type bytea on column chip_code — extend generator',
  )
})

test('an index is named after all that its declaration says', () => {
  const names = Object.keys(generateReplicatedSchema().indexManifest)
  // The eight digits hash the JSON of the columns, condition and method, so even a reordered key
  // in a declaration changes the name.
  expect(names).toContain('calendar_event_attendees_lx_c0ba3578_idx')
  expect(names).toContain('ledger_items_lx_c483766e_idx')
  expect(names).toContain('attention_lx_efdef1bb_idx')
  expect(
    Object.entries(generateReplicatedSchema([policy]).indexManifest).map(([name, sql]) => sql.replace(name, 'name')),
  ).toEqual([
    'CREATE INDEX IF NOT EXISTS "name" ON "cats" ("owner_id", "created_at" DESC) WHERE is_asleep;',
    'CREATE INDEX IF NOT EXISTS "name" ON "cats" ((lower(name)) NULLS LAST);',
  ])
})
