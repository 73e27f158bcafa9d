// npm run slice -- tasks current
// npm run slice -- contacts '{"kind":"lookup","field":"email","value":"%anna%"}'
// Prints the request by which the application reads a slice of a table, and the rows that the sample answers it with.
import { admissionHeaders } from '@zenqo/local-db/engine/admission/admission.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import { shapeUrl, subsetUrl } from '@zenqo/local-db/replication/delivery/shape-urls.ts'
import { readSubsetPage } from '@zenqo/local-db/replication/delivery/subset-page.ts'
import { canonicalAcquisition } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { parseAcquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { contractOf } from '@zenqo/local-db/replication/slices/contract-of.ts'
import { subsetFor } from '@zenqo/local-db/replication/slices/subset.ts'
import { newLease } from './access/access.ts'
import { sampleAccount, startProductServer } from './product-server.ts'

const [table = '', slice = 'page'] = process.argv.slice(2)
/**
 * The arguments are checked before the server starts, so a mistyped table ends the run at once.
 * The call must stay below the line that sets table and slice, because the function reads both.
 */
const subset = readSubset()

const account = sampleAccount()
/**
 * The server takes each request as coming from the same account that the headers below are made
 * for, so no session has to be opened first.
 */
const server = await startProductServer({ accountOf: () => account })
const headers = admissionHeaders({ ...account, ...newLease() })
const tableUrl = shapeUrl(server.origin, table)
// A slice is read where the table's stream is.
const { headers: now } = await fetch(`${tableUrl}&offset=now`, { headers })
/**
 * The handle and the offset come from the answer to the request above, which is why that one has
 * to be made first.
 */
const url = subsetUrl(tableUrl, { handle: now.get('electric-handle')!, offset: now.get('electric-offset')! }, subset)
// The origin is cut off, since the server takes a free port and the address would differ from run
// to run.
console.log(`GET ${url.slice(server.origin.length)}`)
for (const [name, value] of Object.entries(headers)) console.log(`${name}: ${value}`)
console.log('\nIt asks for', subset)

const response = await fetch(url, { headers })
if (!response.ok) throw new Error(`The server answered ${response.status}: ${await response.text()}`)
const rows = (await readSubsetPage(response))?.rows
if (!rows) throw new Error('The answer broke off')
console.log(`\nRows: ${rows.length}`)
for (const { value } of rows) console.log(JSON.stringify(value))
await server.stop()

function readSubset() {
  try {
    // The result is not used; the call stands here so that an error about the table ends in the
    // usage text below.
    contractOf(table)
    // A plain word is short for an acquisition with just a kind: current becomes
    // {"kind":"current"}. Anything that starts with a brace is taken as JSON.
    const acquisition = parseAcquisition(slice.startsWith('{') ? slice : JSON.stringify({ kind: slice }))
    return subsetFor(table, canonicalAcquisition(table, acquisition))
  } catch (error) {
    console.error(`${asError(error).message}\nName a table and a slice of it, as in: npm run slice -- tasks current`)
    process.exit(1)
  }
}
