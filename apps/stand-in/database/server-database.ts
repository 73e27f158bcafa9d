import type { PGlite, Transaction } from '@electric-sql/pglite'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import type { SampleOptions } from '../sample/sample-data.ts'
import { takeChanges } from './captured-changes.ts'
import { type ChangeLog, createChangeLog } from './change-log.ts'
import { openSample } from './open-sample.ts'
import { openSaved } from './open-saved.ts'

export interface ServerDatabase {
  /** Runs a change. Once it resolves, readers see it and clients are notified. */
  write<T>(work: (transaction: Transaction) => Promise<T>): Promise<T>
  /** Runs `work` while nothing changes. */
  read<T>(work: (database: Pick<PGlite, 'query'>) => Promise<T>): Promise<T>
  log: ChangeLog
  close(): Promise<void>
}

/** The server's tables with the sample data in them. Without a `folder`, changes last until it closes. */
export async function openServerDatabase(
  sample: Partial<SampleOptions> = {},
  folder?: string,
): Promise<ServerDatabase> {
  const database = await (folder ? openSaved(folder, sample) : openSample(sample))
  const section = createExclusiveSection()
  const log = createChangeLog()
  return {
    log,
    write: work =>
      section.run(async () => {
        const { result, changes } = await database.transaction(async transaction => {
          const result = await work(transaction)
          return { result, changes: await takeChanges(transaction) }
        })
        if (changes.length > 0) log.append(changes)
        return result
      }),
    read: work => section.run(() => work(database)),
    close: () => section.run(() => database.close()),
  }
}
