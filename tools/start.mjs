import { prepare } from './prepare.mjs'
import { readFlags } from './read-flags.mjs'
import { prepareUserData } from './user-data.mjs'

await start().catch(error => {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
})

async function start() {
  const { server, people, isHeadless, isFresh, ...options } = readFlags(process.argv.slice(2))
  const dataFlag = prepareUserData(options.userDataDirectory, isFresh)
  prepare()
  const { build } = await import('./build.mjs')
  await build()

  const { startApplication, startStandIn } = await import('./application.mjs')
  const standIn = server ? null : await startStandIn(`--people=${people}`, dataFlag)
  const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
  const application = await startApplication({
    server: server ?? standIn?.origin ?? '',
    isHeadless: isHeadless ?? !hasDisplay,
    ...options,
  })
  console.log(
    `Zenqo is starting. Any program that speaks the browser's protocol can drive it at ${application.debuggingAddress}`,
  )

  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, application.stop)
  process.exitCode = (await application.ended) ?? 1
  await standIn?.stop()
}
