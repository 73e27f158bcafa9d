import type { OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { flushSync } from 'react-dom'
import { expect, test } from 'vitest'
import { LocalRouterProvider } from '../../navigation/router-provider.tsx'
import {
  type ContextPanelDispatch,
  ContextPanelProvider,
  type ContextPanelState,
  useContextPanelDispatch,
  useContextPanelState,
} from '../../rail/context-panel.tsx'
import { useAskPanelOnFile } from './use-ask-panel-on-file.ts'

const DOCUMENT = { id: 'd', title: 'Plan', attachments: [] } as unknown as OwnedDocument

function Reader() {
  useAskPanelOnFile(DOCUMENT)
  return null
}

test.each([
  ['closes', null, null],
  [
    'stays, with the question that waits in it,',
    'Who?',
    { source: 'page-mount', pendingAction: { kind: 'prompt', text: 'Who?' } },
  ],
])('the panel that a file opened %s when the file is left', async (_, question, left) => {
  const handles = {} as { panel: ContextPanelDispatch; rail: ContextPanelState }
  function Screen({ showsFile }: { showsFile: boolean }) {
    Object.assign(handles, { panel: useContextPanelDispatch(), rail: useContextPanelState() })
    return showsFile && <Reader />
  }
  const screen = (showsFile: boolean) => (
    <LocalRouterProvider>
      <ContextPanelProvider>
        <Screen showsFile={showsFile} />
      </ContextPanelProvider>
    </LocalRouterProvider>
  )
  const show = render(screen(true))
  await expect.poll(() => handles.rail.state.agent).toEqual({ source: 'page-mount' })
  if (question) flushSync(() => handles.panel.showAgent('cmd-k', question))
  show(screen(false))
  await expect.poll(() => handles.rail.state.agent).toEqual(left)
})
