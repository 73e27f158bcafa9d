import { DashboardScopeContext } from '@zenqo/hooks/dashboard-scope.ts'
import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import { EMPTY_VALUE } from '@zenqo/ui/mentions/mention-value.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { Activity } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { isTypingTarget } from '../shell-signals/typing-target.ts'
import { ComposerBox } from './composer-box.tsx'
import { useComposerText } from './use-composer-text.ts'

const LABELS = { save: 'Save', discard: 'Discard', discardQuestion: 'Discard?' }
const scope = { userId: 'mara', workspaceId: 'w', serverClock: createServerClock({ wallNow: Date.now }) }

/** Each ends one save. */
const saves: ((isSaved: boolean) => void)[] = []

function Composer({ onFinished }: { onFinished?: () => void }) {
  const { input, value, busy, change, save, discard } = useComposerText({
    field: onFinished ? 'closes' : 'stays',
    initial: EMPTY_VALUE,
    onFinished,
  })
  return (
    <ComposerBox
      input={{ ref: input, defaultValue: value, onChange: change }}
      labels={LABELS}
      busy={busy}
      isBlank={!value.plainText}
      isDirty
      isClosable={onFinished !== undefined}
      onSave={() => void save(() => new Promise(resolve => saves.push(resolve)))}
      onDiscard={discard}
    />
  )
}
const show = (view: React.ReactNode) => render(<DashboardScopeContext value={scope}>{view}</DashboardScopeContext>)
const box = () => page.getByRole('textbox')
const text = () => (box().element() as HTMLElement).innerText
const COMMAND_ENTER = '{Control>}{Enter}{/Control}'

test('what is typed during a save is the next text, and a text that was not saved returns above it', async () => {
  const showNext = show(<Composer />)
  await box().click()
  await userEvent.keyboard(`Call Ann${COMMAND_ENTER}Buy`)
  expect(text()).toBe('Buy')
  saves.shift()!(true)
  await userEvent.keyboard(' tea')
  await page.getByRole('button', { name: 'Save' }).click()
  await userEvent.keyboard('Pay')
  expect(text()).toBe('Pay')
  saves.shift()!(false)
  await expect.poll(text).toBe('Buy tea\nPay')
  await userEvent.keyboard(' Bo')
  expect(text()).toBe('Buy tea\nPay Bo')

  // A quit cuts the last of two saves off.
  await userEvent.keyboard(`${COMMAND_ENTER}Ask Di${COMMAND_ENTER}`)
  expect(text()).toBe('')
  saves.shift()!(true)
  await Promise.resolve()
  showNext(null)
  show(<Composer />)
  await expect.poll(text).toBe('Ask Di')
})

test('a composer that closes after the save takes no keys until then, and none of them is a shortcut', async () => {
  let finished = 0
  show(<Composer onFinished={() => finished++} />)
  await box().click()
  await userEvent.keyboard(`Call Ann${COMMAND_ENTER}n`)
  expect([text(), isTypingTarget(document.activeElement), finished]).toEqual(['Call Ann', true, 0])
  saves.pop()!(true)
  await expect.poll(() => finished).toBe(1)
})

test('texts whose saves fail while the page is hidden are there when it is shown again', async () => {
  const view = (mode: 'visible' | 'hidden') => (
    <DashboardScopeContext value={scope}>
      <Activity mode={mode}>
        <Composer />
      </Activity>
    </DashboardScopeContext>
  )
  const showNext = render(view('visible'))
  await box().click()
  await userEvent.keyboard(`{Control>}a{/Control}{Backspace}Call Ann${COMMAND_ENTER}Pay Bo${COMMAND_ENTER}`)
  showNext(view('hidden'))
  for (const end of saves.splice(0)) end(false)
  await Promise.resolve()
  showNext(view('visible'))
  await expect.poll(text).toBe('Call Ann\nPay Bo')
})
