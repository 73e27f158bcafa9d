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
  },
})

const server = await startProductServer({
  port: Number(values.port),
  sample: { people: Number(values.people), threads: Number(values.threads) },
})

if (process.send) {
  // Whoever started this process hears the address from it, and takes it along at the end.
  process.send(server.origin)
  process.on('disconnect', () => process.exit())
} else {
  console.log(`The stand-in product server answers at ${server.origin}`)
}
