import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { keepCursor } from './keep-cursor.ts'

test.each([
  ['a text', '<textarea></textarea>', '<button>Press</button>', 'TEXTAREA'],
  ['an empty address field', '<input role="combobox">', '<button>Press</button>', 'INPUT'],
  [
    'a typed address, which the field takes as it is left',
    '<input role="combobox" value="ann">',
    '<button>Press</button>',
    'BUTTON',
  ],
  ['a text, when a row is opened', '<textarea></textarea>', '<button data-row-primary-action>Press</button>', 'BUTTON'],
])('after a click on a button, the cursor is right for %s', async (_, field, button, focused) => {
  const place = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => place.remove())
  onTestFinished(keepCursor())
  place.innerHTML = `<section data-compose-layout>${field}</section>${button}`
  place.querySelector<HTMLElement>('textarea, input')!.focus()
  await page.getByRole('button', { name: 'Press' }).click()
  expect(document.activeElement?.tagName).toBe(focused)
})
