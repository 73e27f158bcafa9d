import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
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
