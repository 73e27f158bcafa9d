import { createTestDashboard } from '@zenqo/hooks/testing/create-test-dashboard.tsx'
import { COLD } from '@zenqo/local-db/window/local-db-value.ts'
import { Toaster } from '@zenqo/ui/layers/toaster.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { LocalRouterProvider } from '../navigation/router-provider.tsx'
import { OPEN_AGENT_PANEL_EVENT } from '../shell-signals/agent-panel.ts'
import { publishSelection } from '../shell-signals/current-selection.ts'
import { openCommandPalette } from '../shell-signals/signals.ts'
import { CommandPaletteMount } from './command-palette-mount.tsx'
import { openMentionPicker, openTagPicker } from '../shell-signals/mention-picker.ts'
import { commandRegistry } from './palette-dialog.tsx'

const ACCOUNT = { userId: '11111111-1111-4111-8111-111111111111', workspaceId: '22222222-2222-4222-8222-222222222222' }
const { Dashboard } = createTestDashboard(ACCOUNT, COLD)

const input = page.getByRole('combobox')
const rows = page.getByRole('option')
const asked = vi.fn()
const handleQuestion = (event: Event) => asked((event as CustomEvent).detail.pendingPrompt)

/** Lets the search for any text end. */
let answer: () => void
beforeEach(() => {
  const answered = new Promise<void>(resolve => {
    answer = resolve
  })
  render(
    <LocalRouterProvider>
      <Dashboard>
        <textarea />
        <Toaster />
        <CommandPaletteMount workspaceId={ACCOUNT.workspaceId} />
      </Dashboard>
    </LocalRouterProvider>,
  )
  onTestFinished(
    commandRegistry.register({
      id: 'slow',
      label: '',
      priority: 1,
      modes: ['global'],
      query: async (text, { selection }) => {
        if (text || selection?.id === 'slow') await answered
        return []
      },
    }),
  )
  asked.mockClear()
  window.addEventListener(OPEN_AGENT_PANEL_EVENT, handleQuestion)
})
afterEach(() => {
  window.removeEventListener(OPEN_AGENT_PANEL_EVENT, handleQuestion)
  publishSelection(null)
})

async function askEarly() {
  await userEvent.keyboard('{Control>}k{/Control}')
  await expect.element(rows.first()).toHaveTextContent('Ask Qiro')
  await userEvent.keyboard('who is ann{Enter}')
}

test('an early Enter waits for the results of the typed text, and runs once', async () => {
  await askEarly()
  await userEvent.keyboard('{Enter}')
  expect(asked).not.toHaveBeenCalled()
  answer()
  await expect.element(input).not.toBeInTheDocument()
  expect(asked.mock.calls).toEqual([['who is ann']])
})

test.each([
  ['typing on', () => userEvent.keyboard('e'), () => expect.element(rows.first()).toHaveTextContent('“who is anne”')],
  ['closing', () => userEvent.keyboard('{Escape}'), () => expect.element(input).not.toBeInTheDocument()],
  [
    'another mode',
    async () => openCommandPalette({ mode: 'mention' }),
    () => expect.element(input).toHaveAttribute('placeholder', 'Insert mention…'),
  ],
])('an early Enter is forgotten by %s', async (_, change, settled) => {
  await askEarly()
  await change()
  answer()
  await settled()
  expect(asked).not.toHaveBeenCalled()
})

test.each([
  ['is still there', 'comp', '?compose=1'],
  ['is gone', 'xyz', ''],
])('an early Enter on a row that %s never chooses another', async (_, text, search) => {
  history.replaceState(null, '', location.pathname)
  await userEvent.keyboard('{Control>}k{/Control}')
  await expect.element(rows.nth(1)).toHaveTextContent('Compose')
  await userEvent.keyboard(`${text}{ArrowDown}{Enter}`)
  answer()
  await expect.element(page.getByRole('option', { name: 'Home' })).not.toBeInTheDocument()
  await expect.poll(() => location.search).toBe(search)
  expect(asked).not.toHaveBeenCalled()
})

test('the rows for one mail are gone when the palette opens over the next', async () => {
  publishSelection({ kind: 'thread', id: 'first' })
  openCommandPalette()
  const archive = page.getByRole('option', { name: 'Archive thread' })
  await expect.element(archive).toBeVisible()
  await userEvent.keyboard('{Escape}')
  publishSelection({ kind: 'thread', id: 'slow' })
  await userEvent.keyboard('{Control>}k{/Control}')
  await expect.element(input).toHaveFocus()
  expect(rows.elements()).toEqual([])
  answer()
  await expect.element(archive).toBeVisible()
})

test('Enter on a scope narrows the search, and typing goes on', async () => {
  answer()
  openCommandPalette()
  await expect.element(input).toHaveAttribute('aria-activedescendant', 'ask-qiro:open')
  await userEvent.keyboard('{Tab}{Tab}{Enter}home')
  await expect.element(page.getByRole('button', { name: 'People' })).toHaveAttribute('aria-pressed', 'true')
  await expect.element(page.getByText('Nothing matches.')).toBeVisible()
  expect(asked).not.toHaveBeenCalled()
})

test('a mention request that is replaced or closed resolves to null', async () => {
  const replaced = openMentionPicker()
  const left = openTagPicker()
  expect(await replaced).toBe(null)
  openCommandPalette()
  expect(await left).toBe(null)
  await expect.element(input).toHaveAttribute('placeholder', expect.stringContaining('Ask Qiro'))

  const closed = openMentionPicker()
  await expect.element(input).toHaveAttribute('placeholder', 'Insert mention…')
  await userEvent.keyboard('{Escape}')
  expect(await closed).toBe(null)
})

test.each([
  ['dieter{Escape} tonight', 'dieter', ' tonight'],
  [' 12:30', ' ', '12:30'],
])('a mention request gives back the words that meant nobody: %s', async (keys, words, next) => {
  const field = page.getByRole('textbox')
  await field.click()
  const mentioned = openMentionPicker()
  await expect.element(input).toHaveFocus()
  await userEvent.keyboard(keys)
  expect(await mentioned).toBe(words)
  await expect.element(field).toHaveValue(next)
})

test('a chosen mention and the focus return to the field at once', async () => {
  const intent = { kind: 'mention-select', contactId: 'c', fullName: 'Ann Lee' } as const
  const query = () => [{ id: 'known:c', providerId: 'known', title: 'Ann Lee', score: 1, intent }]
  onTestFinished(commandRegistry.register({ id: 'known', label: '', priority: 1, modes: ['mention'], query }))
  const field = page.getByRole('textbox')
  await field.click()
  const mentioned = openMentionPicker()
  await expect.element(input).toHaveFocus()
  await userEvent.keyboard('an{Enter} is here')
  expect(await mentioned).toEqual({ contactId: 'c', name: 'Ann Lee', photoUrl: null })
  await expect.element(field).toHaveValue(' is here')
})

test('an editable text that the palette took the focus from has its caret back where it was', async () => {
  const text = document.createElement('div')
  text.contentEditable = 'plaintext-only'
  document.body.append(text)
  onTestFinished(() => text.remove())
  text.focus()
  await userEvent.keyboard('Call ')
  void openMentionPicker()
  await expect.element(input).toHaveFocus()
  await userEvent.keyboard('{Escape}Ann')
  expect(text.textContent).toBe('Call Ann')
})
