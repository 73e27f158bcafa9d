/** One row: whose the store is, and which tables it has. */
export const SCHEMA_VERSION_TABLE_DDL = `
CREATE TABLE IF NOT EXISTS _schema_version (
  id INTEGER PRIMARY KEY,
  version INTEGER NOT NULL,
  mirror_version INTEGER NOT NULL DEFAULT 0,
  mirror_hash TEXT,
  mirror_manifest JSONB NOT NULL DEFAULT '{}'::jsonb,
  mirror_enums JSONB NOT NULL DEFAULT '[]'::jsonb,
  owner_user_id TEXT,
  applied_at BIGINT NOT NULL,
  CONSTRAINT _schema_version_singleton_check CHECK (id = 1)
);
ALTER TABLE _schema_version
  ADD COLUMN IF NOT EXISTS mirror_version INTEGER NOT NULL DEFAULT 0,
  ADD COLUMN IF NOT EXISTS mirror_hash TEXT,
  ADD COLUMN IF NOT EXISTS mirror_manifest JSONB NOT NULL DEFAULT '{}'::jsonb,
  ADD COLUMN IF NOT EXISTS mirror_enums JSONB NOT NULL DEFAULT '[]'::jsonb,
  ADD COLUMN IF NOT EXISTS owner_user_id TEXT;
`
