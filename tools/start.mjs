import { launch } from './launch.mjs'

await launch(async ({ build, startStandIn }) => {
  await build()
  return { startStandIn }
})
