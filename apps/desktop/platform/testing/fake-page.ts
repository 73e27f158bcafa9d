import type { FakeShell } from './fake-shell.ts'
import type { FakeContent } from './fake-window.ts'

/** A page in a window of its own, as the test's way to talk to the host. */
export function openFakePage(shell: FakeShell, url = 'app://zenqo/dashboard'): FakeContent {
  shell.windows.create({
    width: 1280,
    height: 832,
    show: true,
    page: { partition: 'persist:zenqo', developerTools: false },
  })
  const { content } = shell.windows.created.at(-1)!
  content.url = url
  return content
}
