import { expect, test } from 'vitest'
import { createRouteStateRegistry } from './route-state-registry.ts'

/** A view that remembers one text. */
function createView(text: string) {
  const view = { text, capture: () => view.text, restore: (value: unknown) => void (view.text = String(value)) }
  return view
}

test('a view gets its state from the restored snapshot, or else its last one', () => {
  const registry = createRouteStateRegistry()
  const first = createView('people')
  const leave = registry.register('tab', first)
  const snapshot = registry.capture()
  first.text = 'companies'
  leave()

  const second = createView('')
  const leaveAgain = registry.register('tab', second)
  expect(second.text).toBe('companies')
  registry.restore(snapshot)
  expect(second.text).toBe('people')
  leaveAgain()

  // One that comes later than the snapshot gets it all the same, unless the user went on meanwhile.
  registry.restore({ tab: 'archive', list: 'gone' })
  registry.clearRestore()
  const third = createView('')
  registry.register('tab', third)
  expect(third.text).toBe('people')
})

test('a new scope drops snapshots, retained state and what its old views leave on unmount', () => {
  const registry = createRouteStateRegistry()
  registry.setScope('workspace 1')
  const leave = registry.register('tab', createView('secret'))
  const snapshot = registry.capture()
  registry.setScope('workspace 2')
  leave()
  registry.restore(snapshot)

  const next = createView('new')
  registry.register('tab', next)
  expect(next.text).toBe('new')
})

test('registering a key twice throws', () => {
  const registry = createRouteStateRegistry()
  registry.register('tab', createView(''))
  expect(() => registry.register('tab', createView(''))).toThrow('Route state owner already registered: tab')
})
