import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import type { HostMessages, WebContent } from '../../platform/desktop-shell.ts'
import { answerAppPage } from '../shell/channels/app-page.ts'
import type { WhatsAppHost } from './host/host.ts'

/** `target` is the page that gets every new state, while there is one. Returns what ends those pushes. */
export function registerWhatsAppIpc(messages: HostMessages, host: WhatsAppHost, target: () => WebContent | null): Stop {
  answerAppPage(messages, CH.WHATSAPP_STATE, host.getState)
  answerAppPage(messages, CH.WHATSAPP_CONNECT, host.connect)
  answerAppPage(messages, CH.WHATSAPP_DISCONNECT, host.disconnect)
  answerAppPage(messages, CH.WHATSAPP_PAIRING_CODE, host.requestPairingCode)
  return host.subscribe(state => {
    const page = target()
    if (page && !page.isDestroyed) page.send(CH.WHATSAPP_STATE_CHANGED, state)
  })
}
