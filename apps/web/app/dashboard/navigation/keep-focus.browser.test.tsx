import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { returnFocusUnderneath } from './keep-focus.ts'

test("after a mail's window and its menu have gone, the focus is where it was in the page", async () => {
  render(
    <main tabIndex={-1}>
      <textarea />
      <div className="layers">
        <section role="dialog">
          <button type="button">Send later</button>
        </section>
        <div role="menu">
          <button type="button">Tomorrow</button>
        </div>
      </div>
    </main>,
  )
  const question = document.querySelector('textarea')!
  question.focus()
  for (const button of document.querySelectorAll('button')) button.focus()
  document.querySelector('.layers')!.setAttribute('hidden', '')
  returnFocusUnderneath()
  await expect.poll(() => document.activeElement).toBe(question)
})
