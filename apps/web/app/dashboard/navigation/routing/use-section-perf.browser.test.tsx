/*
 * Runs the provider with section timing switched on and reads the reports back from console.debug,
 * stripped of their bracketed prefix and parsed as JSON.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { useLayoutEffect } from 'react'
import { expect, test, vi } from 'vitest'

// The measurement from the document's start begins when the modules load.
sessionStorage.setItem('zenqo:section-perf', '1')
/**
 * Static imports would be evaluated before the storage item is set, so these modules are loaded
 * dynamically.
 */
const { LocalRouterProvider } = await import('../router-provider.tsx')
const { usePrimaryViewReady } = await import('../primary-view.tsx')
const { useLocalRouter } = await import('../router.ts')

let go: (href: string) => void

function Page({ path }: { path: string }) {
  usePrimaryViewReady(true, path === '/dashboard/inbox' ? 'empty' : 'content')
  return null
}
function Outlet() {
  const { path, push } = useLocalRouter()
  useLayoutEffect(() => void (go = push), [push])
  // The key mounts a new Page for each path, so that each one reports its own readiness.
  return <Page key={path} path={path} />
}

test('the start is reported once, and of two quick navigations the second', async () => {
  const debug = vi.spyOn(console, 'debug').mockReturnValue()
  const reports = () => debug.mock.calls.map(([line]) => JSON.parse(String(line).replace(/^\[.*?\] /, '')))
  const durationMs = expect.any(Number)
  const start = { name: 'startup.document', outcome: 'content', durationMs }
  history.replaceState(null, '', '/dashboard/home')
  render(
    <LocalRouterProvider>
      <Outlet />
    </LocalRouterProvider>,
  )
  await expect.poll(reports).toEqual([start])
  go('/dashboard/feed')
  // Replaces the pending record from home to feed before it was painted, so only the one from feed
  // to inbox is reported.
  go('/dashboard/inbox')
  const navigation = { kind: 'section-nav', from: 'feed', to: 'inbox', section: 'dashboard', outcome: 'empty' }
  await expect.poll(reports).toEqual([start, { ...navigation, durationMs, rating: expect.any(String) }])
})
