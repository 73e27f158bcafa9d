import type { CommandContext, CommandSelection } from '@zenqo/command-kit/command.ts'
import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { expect, test, vi } from 'vitest'
import type { PaletteProvider } from '../intents/command-intent.ts'
import { actionsProvider, scoreFor } from './actions.ts'
import { askQiroProvider } from './ask-qiro.ts'
import { navigateProvider } from './navigate.ts'
import { snoozeProvider } from './snooze.ts'
import { systemProvider } from './system.ts'

vi.stubGlobal('navigator', { language: 'en-US' })

const CONTEXT: CommandContext<never> = {
  route: '/dashboard/home',
  workspaceId: 'w',
  mode: 'global',
  db: null,
  selection: null,
  mentionCompanies: false,
  timezone: 'UTC',
}

async function ask(provider: PaletteProvider, query: string, selection: CommandSelection | null = null) {
  const items = await provider.query(query, { ...CONTEXT, selection }, new AbortController().signal)
  return items.map(({ title, score }) => [title, score])
}

test('actions fit what is selected', async () => {
  expect(await ask(actionsProvider, '')).toEqual([['Compose', 0.5]])
  expect(await ask(actionsProvider, 'arch', { kind: 'thread', id: 'm' })).toEqual([['Archive thread', 0.95]])
  expect(await ask(actionsProvider, 'arch', { kind: 'thread', id: 'm', meta: { isTrashed: true } })).toEqual([])
  expect(await ask(actionsProvider, 'note', { kind: 'contact', id: 'c' })).toEqual([['Add a note', 0.85]])
  const archive = { title: 'Archive thread', keywords: ['archive', 'done'] }
  const scores = ['archive thread', 'arch', 'thr', 'do', 'ive', 'one', 'xyz'].map(query => scoreFor(archive, query))
  expect(scores).toEqual([1, 0.95, 0.85, 0.75, 0.5, 0.4, 0])
})

test('sections match by title and keyword', async () => {
  expect(await ask(navigateProvider, ' ')).toHaveLength(6)
  expect(await ask(navigateProvider, 'Inb')).toEqual([['Inbox', 0.85]])
  expect(await ask(navigateProvider, 'to')).toEqual([
    ['Home', 0.5],
    ['Reminders', 0.5],
  ])
})

test('an empty query shows no system commands', async () => {
  expect(await ask(systemProvider, ' ')).toEqual([])
  expect(await ask(systemProvider, 'logout')).toEqual([['Sign out', 0.5]])
})

test('the assistant gets the trimmed query', async () => {
  const [item] = await askQiroProvider.query('  hello ', {} as never, new AbortController().signal)
  expect(item).toMatchObject({ subtitle: '“hello”', intent: { kind: 'ask-qiro', query: 'hello' } })
})

test.each([
  ['next tuesday at 9am', /^\w+.* at 9:00 AM$/],
  ['17.30', /^\w+.* at 5:30 PM$/],
  ['11 friday', /^\w+.* at 11:00 AM$/],
  ['1 month', /^\w+, \w+ \d+$/],
])('a time that is detected in "%s" ranks above the quick times', async (typed, title) => {
  const mail = { kind: 'message', id: 'm', meta: { mailSnooze: true } } as const
  const found = await ask(snoozeProvider, typed, mail)
  expect(found[0]).toEqual([expect.stringMatching(title), 0.99])
  expect(found.map(([title]) => title)).toContain('Next month')
})

test.each(['America/New_York', 'Pacific/Auckland'])('snooze times follow the clock of a user in %s', async timezone => {
  const items = await snoozeProvider.query('tomorrow at 9am', { ...CONTEXT, timezone }, new AbortController().signal)
  const mornings = items.filter(({ title }) => /^Tomorrow (?:at 9:00 AM|morning)$/.test(title))
  const untils = mornings.map(({ intent }) => intent.kind === 'snooze-select' && intent.until)
  expect(untils).toHaveLength(2)
  expect(untils[0]).toEqual(untils[1])
  expect(formatInTz(untils[0] as Date, timezone, 'HH:mm')).toBe('09:00')
  expect(mornings.map(({ hint }) => hint)).toEqual(['Tomorrow 9:00 AM', expect.stringMatching(/^\w{3} 9:00 AM$/)])
})
