// The build runs this: it writes the data directory of a store that has all tables and no owner to the given file.
import { PGlite } from '@electric-sql/pglite'
import { packDirectory } from '../build/pack-directory.mjs'
import { live } from '../src/engine/live/live-extension.ts'
import { openTestEngine } from '../src/engine/testing/open-test-engine.ts'
import { applyLocalSchema } from '../src/mirror/apply-local-schema.ts'

const NOBODY = { ownerUserId: 'nobody' }

const engine = await openTestEngine({ extensions: { live } })
await applyLocalSchema(engine, NOBODY).catch((cause: unknown) => {
  throw new Error('The tables could not be made. After a declaration has changed: npm run pin-mirror', { cause })
})
await engine.live.prepare()
// The catalog alone: statistics that call the mirror's tables empty would mislead the planner while they are filled.
await engine.exec(
  'VACUUM (FULL, FREEZE, ANALYZE) pg_class, pg_attribute, pg_attrdef, pg_constraint, pg_depend, pg_index, pg_trigger',
)
// It has changed since it was sealed.
await applyLocalSchema(engine, NOBODY)
await engine.exec('UPDATE _schema_version SET owner_user_id = NULL')
// So that little of the log is left.
await engine.exec('SELECT pg_switch_wal()')
await engine.exec('CHECKPOINT')
const { files } = engine
await engine.close()
packDirectory(files, PGlite.paths.PGDATA, process.argv[2]!)
