// npm run schema            prints the SQL that creates the mirror
// npm run schema -- server  prints the SQL that creates the server's tables
import { generateReplicatedSchema } from '../src/schema/mirror-schema.ts'
import { generateServerSchema } from '../src/schema/server-schema.ts'

const statements = process.argv.includes('server') ? generateServerSchema() : generateReplicatedSchema().all
process.stdout.write(`${statements.map(statement => statement.trim()).join('\n\n')}\n`)
