import type { PGlite as PgDumpEngine } from '@electric-sql/pglite'
import { pgDump } from '@electric-sql/pglite-tools/pg_dump'
import type { PGlite as ReleasedEngine } from 'released-engine'

type Section = 'pre-data' | 'data' | 'post-data'

/** The SQL that makes one section of a database again. */
export async function dumpSection(source: ReleasedEngine, section: Section, args: string[] = []): Promise<string> {
  // The dump tool doesn't wait for the last statement that it runs.
  const running: Promise<unknown>[] = []
  const view = {
    query: source.query.bind(source),
    execProtocolRawSync: source.execProtocolRawSync.bind(source),
    exec(sql: string) {
      const statement = source.exec(sql)
      running.push(statement)
      statement.catch(() => {})
      return statement
    },
  }
  try {
    const dump = await pgDump({ pg: view as unknown as PgDumpEngine, args: [`--section=${section}`, ...args] })
    return await dump.text()
  } finally {
    await Promise.all(running)
  }
}
