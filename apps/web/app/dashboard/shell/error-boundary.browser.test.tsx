import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { PrimaryContentBoundary, READY } from '../navigation/primary-view.tsx'
import { ErrorBoundary } from './error-boundary.tsx'

/** Throws what the address says, or shows it. */
function Page({ failures, at }: { failures: Record<string, unknown>; at: string }) {
  if (at in failures) throw failures[at]
  return <p>{at}</p>
}

const alert = () => page.getByRole('alert').element().textContent

test('the fallback shows only fields meant for users, and resets with the key or "Try again"', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const failures: Record<string, unknown> = {
    first: Object.assign(new Error('relation "x" does not exist'), {
      userMessage: 'This page could not open.',
      code: 'LOCAL_DB_WORKER_INIT_TIMEOUT',
      correlationId: 'c-1',
    }),
    second: 'a text',
  }
  const onError = vi.fn()
  const view = (at: string) => (
    <ErrorBoundary resetKey={at} onError={onError}>
      <Page failures={failures} at={at} />
    </ErrorBoundary>
  )
  const show = render(view('first'))
  expect(alert()).toBe('This page could not open.LOCAL_DB_WORKER_INIT_TIMEOUTref: c-1Try again')
  show(view('second'))
  expect(alert()).toBe('Something went wrong.Try again')
  expect(onError.mock.calls.map(([error]) => error)).toEqual(Object.values(failures))

  show(view('third'))
  await expect.element(page.getByText('third')).toBeVisible()
  show(view('second'))
  delete failures['second']
  await userEvent.click(page.getByRole('button', { name: 'Try again' }))
  await expect.element(page.getByText('second')).toBeVisible()
})

test('a page that fails at its first render lifts the veil', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const [reveal, onReady] = [vi.fn(), vi.fn()]
  window.addEventListener(READY, onReady, { once: true })
  render(
    <PrimaryContentBoundary onReady={reveal}>
      <ErrorBoundary>
        <Page failures={{ first: 'a text' }} at="first" />
      </ErrorBoundary>
    </PrimaryContentBoundary>,
  )
  expect(reveal).toHaveBeenCalled()
  expect(onReady.mock.calls[0]?.[0].detail).toBe('error')
})
