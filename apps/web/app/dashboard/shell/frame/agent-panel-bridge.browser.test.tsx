import { render } from '@zenqo/ui/testing/render.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { LocalRouteContext, type LocalRouter } from '../../navigation/router.ts'
import { dispatchOpenAgentPanel } from '../../shell-signals/agent-panel.ts'
import { AgentPanelBridge } from './agent-panel-bridge.tsx'

const panel = vi.hoisted(() => ({ showAgent: vi.fn(), showEventDetails: vi.fn() }))
const { showAgent, showEventDetails } = panel
vi.mock('../../rail/context-panel.tsx', () => ({ useContextPanelDispatch: () => panel }))
beforeEach(() => void vi.clearAllMocks())

function at(address: string) {
  const { pathname: path, search } = new URL(address, location.href)
  return (
    <LocalRouteContext value={{ path, search } as LocalRouter}>
      <AgentPanelBridge />
    </LocalRouteContext>
  )
}

test('a meeting in the address opens once for each visit, and never in the feed', () => {
  const show = render(at('/dashboard/feed?event=entry'))
  for (const rest of ['home?event=a', 'home?event=a&more', 'home', 'inbox?event=a']) show(at(`/dashboard/${rest}`))
  expect(showEventDetails.mock.calls).toEqual([['a'], ['a']])
})

test('the assistant gets a panel everywhere but on its own page', () => {
  const show = render(at('/dashboard/home'))
  dispatchOpenAgentPanel({ pendingPrompt: 'at home' })
  show(at('/dashboard/inbox'))
  dispatchOpenAgentPanel({ pendingPrompt: 'in the inbox' })
  expect(showAgent.mock.calls).toEqual([['cmd-k', 'in the inbox']])
})
