import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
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
  for (const element of [question, ...document.querySelectorAll('button')]) await userEvent.click(element)
  document.querySelector('.layers')!.setAttribute('hidden', '')
  returnFocusUnderneath()
  await expect.poll(() => document.activeElement).toBe(question)
})

test("after a mail that was opened from Qiro's panel, the next words are for Qiro, and after the panel for the page", async () => {
  render(
    <main tabIndex={-1}>
      <button type="button">Mail</button>
      <aside>
        <div data-conversation="">
          <button type="button">Open in composer</button>
          <textarea />
        </div>
      </aside>
      <section role="dialog">
        <button type="button">Send</button>
      </section>
    </main>,
  )
  for (const button of document.querySelectorAll('button')) await userEvent.click(button)
  document.querySelector('section')!.remove()
  returnFocusUnderneath()
  await expect.poll(() => document.activeElement?.tagName).toBe('TEXTAREA')
  document.querySelector('aside')!.remove()
  returnFocusUnderneath()
  await expect.poll(() => document.activeElement?.textContent).toBe('Mail')
})

test('who has left a text for the page comes back to the page from the rail', async () => {
  render(
    <>
      <textarea />
      <main tabIndex={-1}>Page</main>
      <aside>
        <button type="button">Note</button>
      </aside>
    </>,
  )
  for (const each of ['textarea', 'main', 'button']) await userEvent.click(document.querySelector(each)!)
  document.querySelector('aside')!.hidden = true
  returnFocusUnderneath()
  await expect.poll(() => document.activeElement?.textContent).toBe('Page')
})
