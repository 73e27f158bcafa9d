import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { describe, expect, test } from 'vitest'
import { viewIdentity } from './view-keys.ts'
import type { ContextPanelView } from './views.ts'
import { createContextPanelStore } from './context-panel-store.ts'

const task = (taskId: string): ContextPanelView => ({ type: 'task', taskId, source: 'manual' })
const results = (heading: string, conversationId: string): ContextPanelView => ({
  type: 'results-list',
  heading,
  items: [],
  source: 'agent-search',
  chatContext: { conversationId },
})

function setUp(isTypingInRail = () => false, isRecordingInRail = () => false) {
  const time = createFakeTime()
  const store = createContextPanelStore(time, { isTypingInRail, isRecordingInRail })
  const panel = store.dispatch
  return {
    time,
    store,
    panel,
    shown: () => viewIdentity(store.getState().state.view).replace('task:', ''),
    hover: (id: string) => panel.scheduleHover(id, () => panel.preview(task(id), id)),
  }
}

describe('navigation', () => {
  test('the stack keeps the anchor and the last five views', () => {
    const { panel, shown } = setUp()
    for (const id of 'A123456') panel.drillDown(task(id))
    const steps = Array.from({ length: 7 }, () => [shown(), panel.escape()][0])
    expect(steps).toEqual([...'65432A', 'empty'])
  })

  test.each([
    { anchor: 'A', backTo: 'A' },
    { anchor: null, backTo: 'P' },
  ])('drilling out of a preview over $anchor leads back to $backTo', ({ anchor, backTo }) => {
    const { panel, shown } = setUp()
    if (anchor) panel.select(task(anchor))
    panel.preview(task('P'), 'p')
    panel.drillDown(task('D'))
    panel.preview(task('refused'), 'r')
    panel.back()
    expect(shown()).toBe(backTo)
  })

  test("another conversation's results go, and the first view drilled into becomes the anchor", () => {
    const { panel, store } = setUp()
    for (const view of [results('old', 'c1'), task('A'), results('new', 'c2')]) panel.drillDown(view)
    panel.setActiveChatConversation('c2')
    expect(store.capture()).toEqual({ anchor: { view: task('A'), origin: 'selection' }, stack: [results('new', 'c2')] })
    panel.setActiveChatConversation(null)
    expect(store.capture().stack).toEqual([])
  })

  test('a dismissed person stays away until the store is reset', () => {
    const { panel, store, shown } = setUp()
    panel.showProfile('', 'ada')
    panel.dismiss()
    panel.showProfile('', 'ada')
    expect(shown()).toBe('empty')
    store.reset()
    panel.showProfile('', 'ada')
    expect(shown()).toBe('profile:ada')
  })

  test("an open agent layer takes a new action and keeps its first opener's source", () => {
    const { panel, store } = setUp()
    panel.showAgent('chord')
    panel.showAgent('cmd-k', 'Who?')
    panel.showAgent('ask-ai')
    expect(store.getState().state.agent).toEqual({ source: 'chord', pendingAction: { kind: 'prompt', text: 'Who?' } })
  })

  test.each([
    ['a clicked view closes the agent layer', undefined, false, 'openView', false],
    ['unless a question waits in it', 'Who?', false, 'openView', true],
    ['or the user speaks in it', undefined, true, 'openView', true],
    ['a view that the page selects by itself leaves it open', undefined, false, 'select', true],
  ] as const)('%s', (_, question, isRecording, operation, staysOpen) => {
    const { panel, store, shown } = setUp(undefined, () => isRecording)
    panel.showAgent('chord', question)
    panel[operation](task('A'))
    expect([shown(), store.getState().state.agent !== null]).toEqual(['A', staysOpen])
  })
})

describe('hovers', () => {
  // "+A" points at trigger A and "-A" leaves it; a number waits that many milliseconds.
  test.each([
    ['a quick pass shows only the last trigger', '+A 49 -A +B 50', 'B'],
    ['a trigger that is only crossed shows nothing', '+A 49 -A 500', 'empty'],
    ['each move on a trigger starts the delay anew', '+A 49 +A 49', 'empty'],
    ['a preview stays, also over the selection', 'select +A 50 -A 9999', 'A'],
    ['a crossed trigger spares it', '+A 50 -A +B 49 -B 9999', 'A'],
    ['a late leave of the last trigger spares the next', '+A 50 +B -A 50', 'B'],
    ['closing it shows the selection again', 'select +A 50 close', 'X'],
    ['with nothing selected, that closes the rail', '+A 50 close', 'empty'],
    ['Escape closes both', 'select +A 50 escape', 'empty'],
    ['Escape also cancels a running hover', '+A 20 escape 100', 'empty'],
    ['the agent layer cancels a running hover and refuses new ones', '+A 20 agent 100 +B 100', 'empty'],
    ['a pinned preview comes back after another one', '+A 50 pin +B 50 close', 'A'],
    ['no hover covers a panel that is typed in', '+A 50 pin type -A +B 500', 'A'],
    ['a sticky preview is closed by its owner', 'sticky close', 'S'],
    ['brushing another trigger spares a sticky preview', 'sticky +A 20 -A 500', 'S'],
  ])('%s', async (_, script, expected) => {
    let isTyping = false
    const { time, panel, shown, hover } = setUp(() => isTyping)
    const named: Record<string, () => void> = {
      select: () => panel.select(task('X')),
      pin: panel.pinPreview,
      type: () => (isTyping = true),
      close: panel.closePreview,
      agent: panel.showAgent,
      escape: panel.escape,
      sticky: () => panel.preview(task('S'), 'S', { sticky: true }),
    }
    for (const step of script.split(' ')) {
      if (named[step]) named[step]()
      else if (step.startsWith('+')) hover(step.slice(1))
      else if (step.startsWith('-')) panel.cancelScheduledHover(step.slice(1))
      else await time.advance(Number(step))
    }
    expect(shown()).toBe(expected)
  })
})
