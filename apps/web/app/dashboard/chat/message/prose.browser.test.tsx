import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { Prose } from './prose.tsx'

test('an answer that can’t be rendered is shown as plain text, and the others stay', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const nested = `${'> '.repeat(2500)}deep`
  render(
    <>
      <Prose text={nested} />
      <Prose text="**fine**" />
    </>,
  )
  await expect.poll(() => document.querySelector('strong')?.textContent).toBe('fine')
  expect(document.body.textContent).toContain(nested)
})
