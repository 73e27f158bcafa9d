import { render } from '@zenqo/ui/testing/render.ts'
import { useEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { RetainedViews } from '../../navigation/retained-views.tsx'
import { notFound, redirect } from '../../navigation/route-control.ts'
import { LocalRouterProvider } from '../../navigation/router-provider.tsx'
import { LocalRouteContext, useLocalRouter, useSearchParams } from '../../navigation/router.ts'
import { RouteControlBoundary } from './route-control-boundary.tsx'

let go: (href: string) => void
/** Conversations that exist. */
const known = new Set<string>()

/** Old addresses lead to the new ones. */
function OldPage(): null {
  redirect(`/dashboard/home?conversation=${useSearchParams().get('id')}`)
}

function NewPage() {
  const id = useSearchParams().get('conversation') ?? ''
  if (!known.has(id)) notFound()
  return <h1>{id}</h1>
}

function Outlet() {
  const router = useLocalRouter()
  useEffect(() => void (go = router.push), [router])
  return (
    <RetainedViews activeKey={router.path} securityKey={null}>
      <LocalRouteContext value={router}>
        <RouteControlBoundary>{router.path === '/dashboard/chat' ? <OldPage /> : <NewPage />}</RouteControlBoundary>
      </LocalRouteContext>
    </RetainedViews>
  )
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  history.replaceState(null, '', '/dashboard/feed')
  render(
    <LocalRouterProvider>
      <Outlet />
    </LocalRouterProvider>,
  )
})

test('a retained page redirects each old address to its own new one', async () => {
  known.add('a').add('b')
  for (const id of ['a', 'b', 'a']) {
    go(`/dashboard/chat?id=${id}`)
    await expect.element(page.getByRole('heading', { name: id })).toBeVisible()
    go('/dashboard/feed')
    await expect.element(page.getByRole('heading', { name: 'Page not found' })).toBeVisible()
  }
})

test('a page that was not found renders again when it is shown again', async () => {
  known.delete('late')
  go('/dashboard/home?conversation=late')
  await expect.element(page.getByRole('heading', { name: 'Page not found' })).toBeVisible()
  go('/dashboard/feed')
  known.add('late')
  go('/dashboard/home?conversation=late')
  await expect.element(page.getByRole('heading', { name: 'late' })).toBeVisible()
})
