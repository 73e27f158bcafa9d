import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createContextPanelStore, type ContextPanelDispatch } from '../../rail/context-panel-store.ts'
import { railLayout, type RailSurroundings } from './rail-layout.ts'
import { draggedWidth, readPersistedWidth } from './rail-width.ts'

const hover = (panel: ContextPanelDispatch) => panel.preview({ type: 'task', taskId: 't', source: '' }, 'key')
const select = (panel: ContextPanelDispatch) => panel.showTask('t')
const calendar = (panel: ContextPanelDispatch) => panel.showCalendar()
const agent = (panel: ContextPanelDispatch) => panel.showAgent()
const HOME = '/dashboard/home'

test.each<[string, ((panel: ContextPanelDispatch) => void)[], Partial<RailSurroundings>, object]>([
  ["a preview keeps its anchor's width", [calendar, hover], {}, { railClass: 'collection', view: { type: 'task' } }],
  ['the agent covers a view', [calendar, agent], {}, { railClass: 'agent', view: null }],
  ['a lone preview floats over a person page', [hover], { path: '/dashboard/profile/1' }, { isOverlay: true }],
  ['an anchored one does not', [select, hover], { path: '/dashboard/profile/1' }, { isOverlay: false }],
  ['home at rest shows nothing', [select, agent], { path: HOME }, { isVisible: false }],
  ['a view floats over the map', [select], { path: HOME, homeMode: 'map' }, { isOverlay: true, isOverMap: true }],
  [
    "a preview keeps the conversation context's width",
    [hover],
    { path: HOME, homeMode: 'thread', chatRail: 'context' },
    { railClass: 'chat', isOverlay: false },
  ],
  ['the history floats', [], { path: HOME, homeMode: 'thread', chatRail: 'history' }, { isOverlay: true }],
])('%s', (_, steps, around, expected) => {
  const store = createContextPanelStore(createFakeTime())
  for (const step of steps) step(store.dispatch)
  const usual = { path: '/dashboard/feed', homeMode: 'home', chatRail: 'none' } as const
  expect(railLayout(store.getState(), { ...usual, ...around })).toMatchObject(expected)
})

test('stored and dragged widths stay within the class and the window', () => {
  const read = (text: string) => readPersistedWidth('entity', { getItem: () => text, setItem() {} })
  expect(['900', 'abc', '200', '400px'].map(read)).toEqual([480, 340, 340, 400])
  expect([
    draggedWidth('reader', 1180, 1280),
    draggedWidth('reader', 0, 1280),
    draggedWidth('reader', 0, 1024),
  ]).toEqual([560, 720, 634])
})
