/*
 * Tells the app page which application it runs in: name, version, platform, packaging and origin,
 * read from the process at each request and noted in the development log.
 */
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { DesktopShell } from '../../../platform/desktop-shell.ts'
import { APP_ORIGIN } from '../constants.ts'
import type { Devlog } from '../development-log.ts'
import { answerAppPage } from './app-page.ts'

export function registerAppInfoIpc({ process, messages }: Pick<DesktopShell, 'process' | 'messages'>, devlog: Devlog) {
  answerAppPage(messages, CH.APP_INFO, () => {
    devlog('ipc: app:info')
    const { name, version, platform, isPackaged } = process
    return { appName: name, appVersion: version, platform, isPackaged, origin: APP_ORIGIN }
  })
}
