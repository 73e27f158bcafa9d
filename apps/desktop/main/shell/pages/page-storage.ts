import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { HostMessages, ShellSession } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'

export interface PageStorage {
  /** Resolves once the clearings that are under way have ended. */
  whenCleared(): Promise<unknown>
}

/** Clears the page's storage when the page asks for it, as after a sign-out. */
export function registerPageStorageIpc(
  messages: HostMessages,
  session: Pick<ShellSession, 'clearDatabases' | 'clearLocalStorage'>,
): PageStorage {
  let cleared: Promise<unknown> = Promise.resolve()
  async function answer(clearing: Promise<void>) {
    cleared = Promise.allSettled([cleared, clearing])
    await clearing
    return true
  }
  answerAppPage(messages, CH.DATABASES_CLEAR, () => answer(session.clearDatabases()))
  answerAppPage(messages, CH.LOCAL_STORAGE_CLEAR, () => answer(session.clearLocalStorage()))
  return { whenCleared: () => cleared }
}
