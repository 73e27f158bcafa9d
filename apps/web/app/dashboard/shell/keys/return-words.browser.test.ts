import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { returnWords } from './return-words.ts'

const editor = (text: string) => `<div data-composer><div contenteditable="true">${text}</div></div>`

test.each([
  ['every year', editor('Dear&nbsp;'), 'Dear every year', ''],
  ['neither', editor('Dear&nbsp;'), 'Dear neither', ''],
  [' I am', editor('Dear'), 'Dear I am', ' '],
  ['e', editor('Dear&nbsp;'), 'Dear ', 'e'],
  ['jjkxejj', editor('Dear&nbsp;'), 'Dear ', 'jjkxejj'],
  ['nq', editor('Dear&nbsp;'), 'Dear ', 'nq'],
  ['ea', editor(''), '', 'ea'],
  ['every photo', editor('Dear&nbsp;') + editor('Hello '), 'Dear ', ''],
  ['each', `<i data-thread-reader>${editor('Dear&nbsp;')}</i>${editor('Hello ')}`, 'Dear each', ''],
])(
  'after another mail was opened beside a text, "%s" writes and presses what is meant',
  async (keys, html, written, pressed) => {
    onTestFinished(returnWords())
    const place = document.body.appendChild(document.createElement('main'))
    onTestFinished(() => place.remove())
    place.innerHTML = `${html}<p data-interactive-row tabindex="0">Open</p>`
    let shortcuts = ''
    place.querySelector('p')!.addEventListener('keydown', ({ key }) => (shortcuts += key))
    await page.getByText('Open').click()
    await userEvent.keyboard(keys)
    await expect.poll(() => shortcuts).toBe(pressed)
    expect(place.querySelector('[contenteditable]')!.textContent.replaceAll('\u00a0', ' ')).toBe(written)
  },
)
