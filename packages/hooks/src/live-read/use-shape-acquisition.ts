import type { AcquisitionOptions } from '@zenqo/local-db/replication/asking/observe-acquisition.ts'
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { useMemo } from 'react'
import { useLocalDb } from '../local-db-provider/use-local-db.ts'

/** For views that ask for slices themselves, at a moment of their own. */
export function useShapeAcquisition() {
  const { db } = useLocalDb()
  return useMemo(() => {
    const open = () => {
      if (!db) throw new Error('Local database is not open')
      return db
    }
    return {
      /** Whether there is a database to ask for. */
      enabled: db !== null,
      /** Has one page of a slice read into the mirror. */
      acquire: async (table: string, acquisition: Acquisition, options?: AcquisitionOptions) =>
        requestAcquisition(open(), table, acquisition, options),
      /** Has the whole table read into it. */
      populate: async (table: string, options?: AcquisitionOptions) => populateDirectory(open(), table, options),
    }
  }, [db])
}
