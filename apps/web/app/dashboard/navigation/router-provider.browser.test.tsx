/*
 * Drives LocalRouterProvider in a browser against the window's real history and real clicks. Place
 * shows its current address, hands the router to the tests through a module variable, and
 * registers one string as the state to be remembered. The tests move by push, by back and forward
 * or by links, then compare the address shown, the remembered string and history.state with what
 * they expect.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Link } from './link.tsx'
import { useRouteStateRegistration, useRouteStateScope } from './route-state.ts'
import { LocalRouterProvider } from './router-provider.tsx'
import { type LocalRouter, useLocalRouter } from './router.ts'

/**
 * Stands in for the default, which would send the test's own document to another address.
 */
const external = vi.fn()
let router: LocalRouter
/** What the view remembers of itself. */
let note = ''

function Place({ scope }: { scope: string }) {
  const here = useLocalRouter()
  // The void keeps the effect from returning the router, which React would take for a cleanup.
  useLayoutEffect(() => void (router = here), [here])
  useRouteStateScope(scope)
  useRouteStateRegistration({ key: 'note', capture: () => note, restore: value => void (note = String(value)) })
  return <output>{here.path + here.search + here.hash}</output>
}

const Dashboard = ({ scope = 'one' }: { scope?: string }) => (
  <LocalRouterProvider defaultPath="/dashboard/home" navigateExternal={external}>
    <Place scope={scope} />
    <Link href="/dashboard/feed">Feed</Link>
    <a href="/dashboard/tasks">Tasks</a>
    <a href="/pricing">Pricing</a>
    <a href="https://elsewhere.example/">Elsewhere</a>
  </LocalRouterProvider>
)

/**
 * The null state makes the router begin with a new entry at index 0. An entry left by an earlier
 * test at the same address would be taken up again with its old index.
 */
function open(at = '/dashboard/home') {
  history.replaceState(null, '', at)
  return render(<Dashboard />)
}

/**
 * An output element has the role "status" by default, so this finds what Place renders.
 */
const place = () => page.getByRole('status').element().textContent
/**
 * flushSync renders and runs the layout effects before it returns, so the address can be read on
 * the next line and the new entry has arrived.
 */
const push = (href: string) => flushSync(() => router.push(href))
/**
 * The browser announces back and forward later, through popstate, so the address has to be waited
 * for.
 */
const step = async (move: () => void, expected: string) => {
  move()
  await vi.waitFor(() => expect(place()).toBe(expected))
}

beforeEach(() => {
  external.mockClear()
  note = ''
})

test('back and forward restore what the views showed', async () => {
  open()
  note = 'home as it was'
  push('/dashboard/inbox?split=news')
  note = 'inbox as it was'
  // Leaving the inbox captures its note under its own entry's key, which is what the step forward
  // gets back.
  await step(() => router.back(), '/dashboard/home')
  expect(note).toBe('home as it was')
  await step(() => router.forward(), '/dashboard/inbox?split=news')
  expect(note).toBe('inbox as it was')
  expect(history.state).toMatchObject({ marker: 'zenqo.local-route.v1', index: 1 })
})

test('a section opens at the page that was left there, unless the address has a query', () => {
  open()
  push('/dashboard/groups/g1')
  push('/dashboard/feed')
  push('/dashboard/groups')
  expect(place()).toBe('/dashboard/groups/g1')
  expect(history.state).toMatchObject({ restored: true })
  // This time the user is already in groups, so the section's own page opens and not g1.
  push('/dashboard/groups')
  expect(place()).toBe('/dashboard/groups')
  push('/dashboard/feed')
  push('/dashboard/groups?x=1')
  expect(place()).toBe('/dashboard/groups?x=1')
})

test('a new scope forgets where the sections were left', () => {
  const show = open()
  push('/dashboard/groups/g1')
  push('/dashboard/feed')
  show(<Dashboard scope="another" />)
  // The memory compares scopes when an entry is left, so this push is what clears the sections.
  push('/dashboard/home')
  push('/dashboard/groups')
  expect(place()).toBe('/dashboard/groups')
})

test('dashboard links navigate in the window, and all others call navigateExternal', async () => {
  open('/')
  expect(place()).toBe('/dashboard/home')
  await userEvent.click(page.getByRole('link', { name: 'Feed' }))
  expect(place()).toBe('/dashboard/feed')
  await userEvent.click(page.getByRole('link', { name: 'Tasks' }))
  // The address of the link is not the one arrived at: tasks leads to reminders.
  expect(place()).toBe('/dashboard/reminders')
  await userEvent.click(page.getByRole('link', { name: 'Pricing' }))
  await userEvent.click(page.getByRole('link', { name: 'Elsewhere' }))
  expect(external.mock.calls).toEqual([
    [`${location.origin}/pricing`, false],
    ['https://elsewhere.example/', false],
  ])
})

test('a Command-click keeps its default action', () => {
  open()
  let isLeftAlone = false
  const leave = (event: Event) => {
    isLeftAlone = !event.defaultPrevented
    // Nobody needs the new window here.
    event.preventDefault()
  }
  // The window comes after the document in bubbling, so this listener sees what the router's own
  // click listener decided.
  window.addEventListener('click', leave, { once: true })
  const click = new MouseEvent('click', { bubbles: true, cancelable: true, metaKey: true })
  page.getByRole('link', { name: 'Feed' }).element().dispatchEvent(click)
  expect([isLeftAlone, place()]).toEqual([true, '/dashboard/home'])
})
