/*
 * Opens the local database under a name derived from the admitted user's id, passing that id as
 * the owner along with the schema step and the table contracts. The result is handed out only
 * after assertAdmitted has accepted it.
 */
import { type LocalDbOpenOptions, openLocalDb } from '../engine/opening/open-local-db.ts'
import { applyLocalSchema } from '../mirror/apply-local-schema.ts'
import { localDbName } from '../mirror/local-db-name.ts'
import { isLocalSchemaError } from '../mirror/local-schema-error.ts'
import { type AdmittedDb, assertAdmitted } from '../replication/admitted-db.ts'
import { tableContracts } from '../schema/table-contracts.ts'
import type { Admission } from '../engine/admission/admission.ts'

const FOREIGN_OWNER =
  'Zenqo found local data owned by another account. The data was preserved; sign out of that account in every Zenqo tab before continuing.'

type MirrorStoreOptions = Pick<LocalDbOpenOptions, 'logger' | 'signal' | 'createWorker' | 'refreshAdmission'> & {
  admission: Admission
}

/** Opens the store of the admitted user, with this client's tables in it. */
export async function openMirrorStore(options: MirrorStoreOptions): Promise<AdmittedDb> {
  const { userId } = options.admission
  try {
    const db = await openLocalDb({
      ...options,
      dbName: localDbName(userId),
      ownerUserId: userId,
      applyLocalSchema,
      tables: tableContracts,
    })
    assertAdmitted(db)
    return db
  } catch (error) {
    // Only a foreign owner gets a readable message, with the first error as its cause. Others are
    // rethrown unchanged, because openWhenAdmitted inspects the error itself to decide on a retry.
    if (isLocalSchemaError(error) && error.code === 'LOCAL_SCHEMA_FOREIGN_OWNER') {
      throw new Error(FOREIGN_OWNER, { cause: error })
    }
    throw error
  }
}
