/*
 * Provides a script that rebuilds a small mirror from nothing, with the ids and table scopes that
 * go with its rows. The user and the first workspace come from the sample admission, so the rows
 * match an admission made with its defaults.
 */
import type { TableScopes } from '../admission/purge-revoked-workspace.ts'
import { sampleAdmission } from './sample-admission.ts'

/** A small mirror, with one table of each kind and two workspaces in it. */
export const sampleTables: TableScopes = {
  contacts: { scopeKind: 'workspace', scopeColumn: 'workspace_id' },
  workspaces: { scopeKind: 'workspace', scopeColumn: 'id' },
  member_invite_occupancy: { scopeKind: 'account', scopeColumn: 'owner_id' },
}

export const { userId, workspaceId } = sampleAdmission()
export const otherWorkspaceId = '33333333-3333-4333-8333-333333333333'

/**
 * Dropping both schemas first lets the script run again on a database that it has already filled.
 * Workspaces are numbered by their index: `workspaceId` gets contact 0 and `otherWorkspaceId`
 * contact 1, each with one outbox row and one sync request whose `table_name` starts with the
 * workspace id.
 */
export const SAMPLE_STORE_SQL = `
  DROP SCHEMA IF EXISTS zenqo_recovery CASCADE;
  DROP SCHEMA public CASCADE;
  CREATE SCHEMA public;
  CREATE TABLE _schema_version (id int PRIMARY KEY, owner_user_id text);
  CREATE TABLE _sync_revocations (
    user_id uuid NOT NULL, workspace_id uuid NOT NULL, observed_at timestamptz NOT NULL,
    PRIMARY KEY (user_id, workspace_id)
  );
  CREATE TABLE _conflict_log (
    id text PRIMARY KEY, kind text, op text, table_name text, row_id text, ts bigint, dropped_payload jsonb
  );
  CREATE TABLE _outbox (id int, workspace_id text);
  CREATE TABLE _sync_requests (id int, table_name text);
  CREATE TABLE workspaces (id uuid);
  CREATE TABLE contacts (id int, workspace_id uuid, name text);
  CREATE TABLE member_invite_occupancy (id int, owner_id uuid);
  INSERT INTO _schema_version VALUES (1, '${userId}');
  INSERT INTO member_invite_occupancy VALUES (1, '${userId}');
  ${[workspaceId, otherWorkspaceId]
    .map(
      (id, i) => `
  INSERT INTO workspaces VALUES ('${id}');
  INSERT INTO contacts VALUES (${i}, '${id}', 'contact ${i}');
  INSERT INTO _outbox VALUES (${i}, '${id}');
  INSERT INTO _sync_requests VALUES (${i}, '${id}:contacts');`,
    )
    .join('')}`
