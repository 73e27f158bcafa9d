/*
 * Checks in a browser that the error toast comes back when its retry fails straight away.
 */
import { Toaster } from '@zenqo/ui/layers/toaster.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { reportUnopenedFile } from './report-unopened-file.ts'

test('a retry that fails at once is reported again', async () => {
  render(<Toaster />)
  const open = vi.fn(() => reportUnopenedFile({ id: 'plan', name: 'plan.pdf' }, open))
  open()
  const retry = page.getByRole('button', { name: 'Try again' })
  await retry.click()
  await expect.poll(() => open.mock.calls.length).toBe(2)
  // Outlasts the closing of the clicked toast, so a second one that was swept away with it would
  // be gone by now.
  await new Promise(resolve => setTimeout(resolve, 500))
  await expect.element(retry).toBeVisible()
})
