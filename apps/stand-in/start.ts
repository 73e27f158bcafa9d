import { parseArgs } from 'node:util'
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
    /** A folder in which the database is kept between starts. Without it nothing is kept. */
    'data-dir': { type: 'string' },
  },
})

// Only an orderly exit closes the database, and removes its lock and its temporary files.
let stop = async () => {}
let stopping: Promise<void> | undefined
for (const signal of ['SIGINT', 'SIGTERM', 'disconnect']) {
  process.on(signal, () => (stopping ??= stop().finally(() => process.exit())))
}

const folder = values['data-dir']
const server = await startProductServer({
  port: Number(values.port),
  sample: { people: Number(values.people), threads: Number(values.threads), ...(values.seed && { seed: values.seed }) },
  ...(folder && { folder }),
})
if (folder) stop = server.stop

// The parent process gets the address from here, and takes this one along when it ends.
if (process.send) process.send(server.origin)
else console.log(`The stand-in product server answers at ${server.origin}`)
