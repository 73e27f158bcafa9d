import { launch } from './launch.mjs'

await launch(async ({ build }) => {
  const { findFreePort } = await import('./application.mjs')
  const { servePageSources } = await import('./build/page.mjs')
  const { watchStandIn } = await import('./watch-stand-in.mjs')
  const [page] = await Promise.all([findFreePort().then(servePageSources), build(['main', 'bridge'])])
  return { startStandIn: watchStandIn, environment: { ZENQO_DEV_SERVER: page.origin }, stop: page.stop }
})
