import { parseArgs } from 'node:util'
import { startProductServer } from './product-server.ts'

const { values } = parseArgs({ options: { port: { type: 'string', default: '0' } } })

const server = await startProductServer({ port: Number(values.port) })

if (process.send) {
  // Whoever started this process hears the address from it, and takes it along at the end.
  process.send(server.origin)
  process.on('disconnect', () => process.exit())
} else {
  console.log(`The stand-in product server answers at ${server.origin}`)
}
