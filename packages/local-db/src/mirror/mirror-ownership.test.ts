/*
 * Puts a few rows in a bare store and asks claimMirrorOwnership to give it to 'me', then checks
 * either the owner it writes or the error code and message it throws. One engine serves the whole
 * run, so the schema is made anew before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { EmbeddedEngine } from '../engine/embedded-engine.ts'
import { openTestEngine } from '../engine/testing/open-test-engine.ts'
import { claimMirrorOwnership } from './mirror-ownership.ts'

let engine: EmbeddedEngine
beforeAll(async () => {
  engine = await openTestEngine()
})
afterAll(() => engine.close())
// Dropping the schema also brings the tables back to zero size, by which the claim skips tables
// that were never filled.
beforeEach(() =>
  engine.exec(`
    DROP SCHEMA public CASCADE; CREATE SCHEMA public;
    CREATE TABLE _schema_version (id int, owner_user_id text);
    CREATE TABLE _outbox (workspace_id text);
    CREATE TABLE _sync_streams (handle text);
    CREATE TABLE contacts (user_id text, workspace_id text);
    CREATE TABLE workspaces (id text, owner_id text);
    CREATE TABLE workspace_members (user_id text, workspace_id text);
    CREATE TABLE mailbox_messages (id text);
    CREATE TABLE message_triage (message_id text);
    INSERT INTO _schema_version VALUES (1, NULL)`),
)

// In the second case 'team' counts as mine through my membership, and the row of 'you' there makes
// no second owner. In the third the workspace's own id is the proof.
test.each([
  ['empty', ''],
  [
    'with my people and my team',
    `INSERT INTO contacts VALUES ('me', 'mine'); INSERT INTO workspace_members VALUES ('me', 'team'), ('you', 'team'); INSERT INTO _outbox VALUES ('team')`,
  ],
  ['with my workspace', `INSERT INTO workspaces VALUES ('mine', 'me'); INSERT INTO _outbox VALUES ('mine')`],
])('a store %s that names no owner becomes mine', async (_, rows) => {
  await engine.exec(rows)
  await claimMirrorOwnership(engine, null, 'me')
  expect((await engine.query('SELECT owner_user_id FROM _schema_version')).rows).toEqual([{ owner_user_id: 'me' }])
})

// One case for each refusal, in the order of the checks. Each gets past the earlier ones: the
// fourth has 'me' as sole owner and no other workspace, so the triage row without its message
// decides.
test.each([
  [`INSERT INTO contacts VALUES ('me', 'mine'), ('you', 'yours')`, 'contains mixed account ownership evidence'],
  [`INSERT INTO contacts VALUES ('you', 'yours')`, 'owner cannot be safely attributed'],
  [
    `INSERT INTO contacts VALUES ('me', 'mine'); INSERT INTO _outbox VALUES ('yours')`,
    'contains rows whose account cannot be verified',
  ],
  [`INSERT INTO contacts VALUES ('me', 'mine'); INSERT INTO message_triage VALUES ('gone')`, 'contains detached rows'],
  [`INSERT INTO _sync_streams VALUES ('a')`, 'contains account data whose owner cannot be verified'],
])('after %s nobody can claim it', async (rows, message) => {
  await engine.exec(rows)
  await expect(claimMirrorOwnership(engine, null, 'me')).rejects.toMatchObject({
    code: 'LOCAL_SCHEMA_OWNER_UNATTRIBUTED',
    message: expect.stringContaining(message),
  })
})

test("another account's store stays closed", async () => {
  await expect(claimMirrorOwnership(engine, 'you', 'me')).rejects.toMatchObject({ code: 'LOCAL_SCHEMA_FOREIGN_OWNER' })
})
