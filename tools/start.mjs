import { parseArgs } from 'node:util'
import { prepare } from './prepare.mjs'

const { values: flags } = parseArgs({
  options: {
    /** Without it too where there is no display. */
    headless: { type: 'boolean' },
    'remote-debugging-port': { type: 'string' },
    'user-data-dir': { type: 'string' },
    /** Origin of a product server to use in the place of the stand-in. */
    server: { type: 'string' },
    /** How many people the sample data has. */
    people: { type: 'string', default: '200' },
  },
})

prepare()
const { build } = await import('./build.mjs')
await build()

const { startApplication, startStandIn } = await import('./application.mjs')
const standIn = flags.server ? null : await startStandIn(`--people=${flags.people}`)
const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
const application = await startApplication({
  server: flags.server ?? standIn?.origin ?? '',
  isHeadless: flags.headless ?? !hasDisplay,
  ...(flags['user-data-dir'] && { userDataDirectory: flags['user-data-dir'] }),
  ...(flags['remote-debugging-port'] && { debuggingPort: Number(flags['remote-debugging-port']) }),
})
console.log(
  `Zenqo is starting. Any program that speaks the browser's protocol can drive it at ${application.debuggingAddress}`,
)

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, application.stop)
process.exitCode = (await application.ended) ?? 1
await standIn?.stop()
