import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { undoInFocus } from './undo-in-focus.ts'

test('undo takes back nothing in a text that the user has left', async () => {
  onTestFinished(undoInFocus())
  const mail = document.body.appendChild(Object.assign(document.createElement('div'), { contentEditable: 'true' }))
  const [search, row] = [document.createElement('input'), document.createElement('button')]
  document.body.append(search, row)
  mail.focus()
  await userEvent.keyboard('Dear Ann')
  search.focus()
  await userEvent.keyboard('Bob{Control>}zz{/Control}')
  row.focus()
  await userEvent.keyboard('{Control>}z{/Control}')
  expect([mail.textContent, search.value]).toEqual(['Dear Ann', ''])
  mail.focus()
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(mail.textContent).toBe('')
})
