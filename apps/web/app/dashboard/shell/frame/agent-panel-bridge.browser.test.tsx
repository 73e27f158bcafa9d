import { render } from '@zenqo/ui/testing/render.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { LocalRouteContext, type LocalRouter } from '../../navigation/router.ts'
import { dispatchOpenAgentPanel } from '../../shell-signals/agent-panel.ts'
import { AgentPanelBridge } from './agent-panel-bridge.tsx'

const panel = vi.hoisted(() => ({ showAgent: vi.fn(), showEventDetails: vi.fn() }))
const { showAgent, showEventDetails } = panel
vi.mock('../../rail/context-panel.tsx', () => ({ useContextPanelDispatch: () => panel }))
beforeEach(() => void vi.clearAllMocks())

const replace = vi.fn<LocalRouter['replace']>()
function at(address: string) {
  const { pathname: path, search } = new URL(address, location.href)
  return (
    <LocalRouteContext value={{ path, search, replace } as Partial<LocalRouter> as LocalRouter}>
      <AgentPanelBridge />
    </LocalRouteContext>
  )
}

test('a meeting in the address opens and leaves it, so that its link works again, but never in the feed', () => {
  const show = render(at('/dashboard/feed?event=entry'))
  for (const address of ['inbox?event=a&split=b', 'inbox?split=b', 'inbox?event=a&split=b'])
    show(at(`/dashboard/${address}`))
  expect(showEventDetails.mock.calls).toEqual([['a'], ['a']])
  expect(replace.mock.calls.map(([href]) => href)).toEqual(['/dashboard/inbox?split=b', '/dashboard/inbox?split=b'])
})

test('the assistant gets a panel everywhere but on its own page', () => {
  const show = render(at('/dashboard/home'))
  dispatchOpenAgentPanel({ pendingPrompt: 'at home' })
  show(at('/dashboard/inbox'))
  dispatchOpenAgentPanel({ pendingPrompt: 'in the inbox' })
  expect(showAgent.mock.calls).toEqual([['cmd-k', 'in the inbox']])
})

test('what is typed while the panel still loads stands in its question', async () => {
  const show = render(at('/dashboard/inbox'))
  dispatchOpenAgentPanel()
  await userEvent.keyboard('every')
  show(<textarea data-conversation="" />)
  const question = document.querySelector('textarea')!
  question.focus()
  expect(question.value).toBe('every')
})
