import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { returnToText } from './return-to-text.ts'
import { returnWords } from './return-words.ts'

const editor = (text: string) => `<div data-composer><div contenteditable="true">${text}</div></div>`
const HALF_WRITTEN = editor('Dear&nbsp;')
const PERSON = '<button>Open</button>'
const ANOTHER_MAIL = '<p data-interactive-row tabindex="0">Open</p>'

test.each([
  ['every year', HALF_WRITTEN, PERSON, 'Dear every year', ''],
  ['neither', HALF_WRITTEN, PERSON, 'Dear neither', ''],
  ['fyi', HALF_WRITTEN, PERSON, 'Dear fyi', ''],
  ['k at it', editor('loo'), PERSON, 'look at it', ''],
  [' I am', editor('Dear'), PERSON, 'Dear I am', ' '],
  ['e', HALF_WRITTEN, PERSON, 'Dear ', 'e'],
  ['jjkxejj', HALF_WRITTEN, PERSON, 'Dear ', 'jjkxejj'],
  ['nq', HALF_WRITTEN, PERSON, 'Dear ', 'nq'],
  ['ea', editor(''), PERSON, '', 'ea'],
  // The word could be for that one.
  ['every photo', HALF_WRITTEN, ANOTHER_MAIL, 'Dear ', ''],
  ['every photo', editor('') + editor('Hello '), PERSON, '', ''],
])(
  'beside a half-written text, "%s" writes and presses what is meant',
  async (keys, html, opened, written, pressed) => {
    onTestFinished(returnWords())
    const place = document.body.appendChild(document.createElement('main'))
    onTestFinished(() => place.remove())
    place.innerHTML = html + opened
    const text = place.querySelector<HTMLElement>('[contenteditable]')!
    let shortcuts = ''
    place.lastElementChild!.addEventListener('keydown', event => (shortcuts += (event as KeyboardEvent).key))
    text.focus()
    getSelection()!.selectAllChildren(text)
    getSelection()!.collapseToEnd()
    await page.getByText('Open').click()
    await userEvent.keyboard(keys)
    await expect.poll(() => shortcuts).toBe(pressed)
    expect(text.textContent.replaceAll('\u00a0', ' ')).toBe(written)
  },
)

test.each([
  ['', 'Dear every year'],
  // The words could be for that one.
  [`<div data-compose-layout>${editor('Hello')}</div>`, 'Dear '],
])('once its mail is open again, a half-written answer beside "%s" reads "%s"', async (beside, written) => {
  onTestFinished(returnWords())
  const place = document.body.appendChild(document.createElement('main'))
  onTestFinished(() => place.remove())
  place.innerHTML = `<div data-thread-reader="a"><h1 tabindex="-1">Open</h1>${HALF_WRITTEN}</div>${beside}`
  place.querySelector('h1')!.focus()
  await userEvent.keyboard('every year')
  const answer = place.querySelector('[contenteditable]')!
  await expect.poll(() => answer.textContent.replaceAll('\u00a0', ' ')).toBe(written)
  place.querySelector('h1')!.focus()
  await userEvent.keyboard('{Control>}v{/Control}')
  expect(document.activeElement === answer).toBe(!beside)
})

test.each(['a nice', 'I like'])(
  'after a dialog has closed beside a half-written text, "%s" goes on there',
  async words => {
    onTestFinished(returnToText())
    onTestFinished(returnWords())
    const place = document.body.appendChild(document.createElement('main'))
    onTestFinished(() => place.remove())
    place.innerHTML = `<div data-compose-layout>${editor('Dear&nbsp;')}</div>${PERSON}`
    const text = place.querySelector<HTMLElement>('[contenteditable]')!
    const button = place.querySelector('button')!
    button.addEventListener('click', () => {
      button.insertAdjacentHTML('afterend', '<p role="dialog"><input></p>')
      const dialog = button.nextElementSibling as HTMLElement
      dialog.querySelector('input')!.focus()
      dialog.addEventListener('keydown', ({ key }) => {
        if (key === 'Escape') dialog.remove()
      })
    })
    text.focus()
    await userEvent.keyboard('{End}Ann, ')
    await page.getByText('Open').click()
    await userEvent.keyboard(`x{Escape}`)
    button.focus()
    await userEvent.keyboard(words)
    await expect.poll(() => text.textContent.replaceAll('\u00a0', ' ')).toBe(`Dear Ann, ${words}`)
  },
)
