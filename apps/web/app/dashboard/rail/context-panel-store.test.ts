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

function setUp(isTypingInRail = () => false, isRecordingInRail = () => false, isPageInUse = () => false) {
  const time = createFakeTime()
  const store = createContextPanelStore(time, { isTypingInRail, isRecordingInRail, isPageInUse })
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
  // "+A" enters trigger A and "-A" leaves it, ">A" moves over it and "!A" over its button; a number waits that many milliseconds.
  test.each([
    ['a quick pass shows only the last trigger', '+A 40 -A +B 500', 'B'],
    ['a row that is only crossed opens no rail, since that moves the page', '+A 499 -A 500', 'empty'],
    ['a preview lingers after leaving', 'select +A 50 -A 119', 'A'],
    ['then it clears', 'select +A 50 -A 120', 'X'],
    ['nor does one over which the pointer still moves', '+A 499 >A 499', 'empty'],
    ['the rail opens once it rests', '+A 499 >A 500', 'A'],
    ['but not on a button, which would move away', '+A 499 !A 5000', 'empty'],
    ['the rail closes later', '+A 500 -A 1999', 'A'],
    ['then it closes', '+A 500 -A 2000', 'empty'],
    ['but not while the page is in use, since that would move', 'use +A 500 -A 9999', 'A'],
    ['only once the user has left that', 'use +A 500 -A 3000 leave 1000', 'empty'],
    ['a preview over the selection moves nothing, and clears', 'use select +A 50 -A 120', 'X'],
    ['the rail holds it', '+A 500 -A 100 +rail 500', 'A'],
    ['a late blur of the trigger leaves the held preview', '+A 500 +rail -A 500', 'A'],
    ['leaving the rail clears it', 'select +A 50 -A +rail 500 -rail 120', 'X'],
    ['the next trigger cancels the clearing', '+A 500 -A 100 +B 500', 'B'],
    ['a late leave of the last trigger spares the next', '+A 500 +B -A 500', 'B'],
    ['brushing another trigger does not strand the preview', 'select +A 50 -A +B 20 -B 120', 'X'],
    ['brushing another trigger spares a held preview', '+A 500 -A +rail +B 20 -B 500', 'A'],
    ['on the way to the rail, crossed rows give way to the selection', 'select +A 499 -A +B 60 -B +rail', 'X'],
    ['or to the row that was rested on since', 'select +A 500 -A +B 60 -B +rail', 'A'],
    ['but not to one rested on before', '+A 500 select -A +B 60 -B +rail', 'X'],
    ['nor to one after which the selection was seen again', 'select +A 500 -A 500 +B 60 -B +rail', 'X'],
    [
      'with nothing chosen, crossed rows give way to the one that has opened the rail',
      '+A 500 -A +B 60 -B +rail 5000',
      'A',
    ],
    ['the agent layer cancels a running hover and refuses new ones', '+A 20 agent 100 +B 100', 'empty'],
    ['Escape also cancels a running hover', '+A 20 escape 100', 'empty'],
    ['a pinned preview outlasts the pointer leaving the rail', '+A 500 -A +rail pin -rail 500', 'A'],
    ['no hover covers a panel that is typed in', '+A 500 pin type -A +B 500', 'A'],
    ['a sticky preview outlasts its trigger and the rail', 'sticky -S +rail -rail 500', 'S'],
    ['brushing another trigger spares a sticky preview', 'sticky +A 20 -A 500', 'S'],
  ])('%s', async (_, script, expected) => {
    let isTyping = false
    let isInUse = false
    const { time, panel, shown, hover } = setUp(
      () => isTyping,
      undefined,
      () => isInUse,
    )
    const named: Record<string, () => void> = {
      select: () => panel.select(task('X')),
      pin: panel.pinPreview,
      type: () => (isTyping = true),
      use: () => (isInUse = true),
      leave: () => (isInUse = false),
      '+rail': panel.holdPreview,
      '-rail': panel.releasePreview,
      agent: panel.showAgent,
      escape: panel.escape,
      sticky: () => panel.preview(task('S'), 'S', { sticky: true }),
    }
    for (const step of script.split(' ')) {
      if (named[step]) named[step]()
      else if (step.startsWith('+')) hover(step.slice(1))
      else if (step.startsWith('-')) panel.releasePreview(step.slice(1))
      else if (/^[>!]/.test(step)) panel.movePointer(step.slice(1), step.startsWith('!'))
      else await time.advance(Number(step))
    }
    expect(shown()).toBe(expected)
  })
})
