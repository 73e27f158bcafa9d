import { parseArgs } from 'node:util'
import { isLarge } from './database/open-sample.ts'
import { startProductServer } from './product-server.ts'

const { values } = parseArgs({
  options: {
    /** A free one by default. */
    port: { type: 'string', default: '0' },
    /** How many people the sample's owner knows. */
    people: { type: 'string', default: '200' },
    /** How many conversations there are by mail, of two mails on average. */
    threads: { type: 'string', default: '150' },
    /** Another one gives another account, with other data. */
    seed: { type: 'string' },
  },
})

// Only an orderly exit removes the database's temporary files.
for (const signal of ['SIGINT', 'SIGTERM', 'disconnect']) process.on(signal, () => process.exit())

const sample = {
  people: Number(values.people),
  threads: Number(values.threads),
  ...(values.seed && { seed: values.seed }),
}
const server = await startProductServer({ port: Number(values.port), sample })
// While much data is made, it could answer nobody.
if (isLarge(sample)) await server.database

// Whoever started this process hears the address from it, and takes it along at the end.
if (process.send) process.send(server.origin)
else console.log(`The stand-in product server answers at ${server.origin}`)
