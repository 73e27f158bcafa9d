import type { Transaction } from '@electric-sql/pglite'
import { quoteIdentifier } from '@zenqo/local-db/engine/statements/quote-identifier.ts'
import { tableContracts } from '@zenqo/local-db/schema/table-contracts.ts'

/** What one transaction made of a row that clients mirror. */
export interface RowChange {
  table: string
  id: string
  /** The row's owner before the change; null when it is new. */
  before: Readonly<Record<string, unknown>> | null
  /** The delivered columns, each as text; null when it is gone. */
  after: RowTexts | null
}
export type RowTexts = Readonly<Record<string, string | null>>

/** Has every mirrored table note which of its rows change. */
export const CAPTURE_SQL = `
  CREATE TABLE _changed_rows (number bigserial PRIMARY KEY, table_name text, id text, before jsonb);
  CREATE FUNCTION _note_changed_row() RETURNS trigger LANGUAGE plpgsql AS $$
  BEGIN
    INSERT INTO _changed_rows (table_name, id, before)
    SELECT TG_TABLE_NAME, coalesce(NEW.id, OLD.id), CASE WHEN TG_OP <> 'INSERT' THEN (
      SELECT jsonb_object_agg(name, to_jsonb(OLD) -> name) FROM unnest(TG_ARGV) AS name
    ) END;
    RETURN NULL;
  END $$;
  ${Object.entries(tableContracts)
    .map(([table, { scopeColumn, visibility }]) => {
      const columns = [scopeColumn, ...(visibility.kind === 'owner' ? [visibility.column] : [])]
      return `CREATE TRIGGER note_changed_row AFTER INSERT OR UPDATE OR DELETE ON ${table}
        FOR EACH ROW EXECUTE FUNCTION _note_changed_row (${columns.join(', ')});`
    })
    .join('\n')}`

/** What the transaction has changed so far, each row once and as it is now. */
export async function takeChanges(transaction: Transaction): Promise<RowChange[]> {
  const { rows } = await transaction.query<Omit<RowChange, 'after'>>(
    `WITH taken AS (DELETE FROM _changed_rows RETURNING *)
     SELECT DISTINCT ON (table_name, id) table_name AS table, id, before FROM taken ORDER BY table_name, id, number`,
  )
  const changes: RowChange[] = []
  for (const [table, ofTable] of groupByTable(rows)) {
    const { keyType } = tableContracts[table]!
    const { rows: current } = await transaction.query<RowTexts>(
      `SELECT ${textColumns(table)} FROM ${table} WHERE id = ANY ($1::${keyType}[])`,
      [ofTable.map(({ id }) => id)],
    )
    const byId = new Map(current.map(row => [row['id'], row]))
    for (const change of ofTable) {
      const after = byId.get(change.id) ?? null
      if (change.before || after) changes.push({ ...change, after })
    }
  }
  return changes
}

function groupByTable<T extends { table: string }>(rows: readonly T[]) {
  const groups = new Map<string, T[]>()
  for (const row of rows) {
    const group = groups.get(row.table)
    if (group) group.push(row)
    else groups.set(row.table, [row])
  }
  return groups
}

/** SQL that reads columns in the form in which they travel. */
export const textColumns = (table: string, columns = tableContracts[table]!.columns) =>
  columns.map(name => `${quoteIdentifier(name)}::text`).join(', ')
