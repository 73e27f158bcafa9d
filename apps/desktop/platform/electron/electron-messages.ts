/*
 * Carries messages from pages to the host over Electron's `ipcMain`. Each event is turned into a
 * `MessageSender`, whose content comes from the given `contentOf`.
 */
import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron'
import type { HostMessages, MessageSender, WebContent } from '../desktop-shell.ts'

export function createElectronMessages(contentOf: (contents: WebContents) => WebContent): HostMessages {
  const senderOf = ({ senderFrame, sender }: IpcMainEvent | IpcMainInvokeEvent): MessageSender => ({
    frameUrl: senderFrame?.url ?? '',
    content: contentOf(sender),
  })
  return {
    handle(channel, handler) {
      ipcMain.handle(channel, (event, ...values: unknown[]) => handler(senderOf(event), ...values))
      return () => ipcMain.removeHandler(channel)
    },
    on(channel, listener) {
      // Kept in a variable because `off` removes a listener only when it gets the same function
      // that `on` got.
      const handler = (event: IpcMainEvent, ...values: unknown[]) => listener(senderOf(event), ...values)
      ipcMain.on(channel, handler)
      return () => ipcMain.off(channel, handler)
    },
  }
}
