import type { AppPageAnswers } from '@zenqo/contracts/desktop/app-page-answers.ts'
import type { HostMessages, MessageSender, Unlisten } from '../../../platform/desktop-shell.ts'
import { isAppPage } from '../app-origin.ts'
import { REFUSALS } from './refusals.ts'

/** True when the message comes from a page of the application itself, not from LinkedIn's or any other. */
export const isZoneA = (sender: Pick<MessageSender, 'frameUrl'>) => isAppPage(sender.frameUrl)

/**
 * Handles the app page's requests on a channel. Any other sender gets the channel's refusal, and nothing happens.
 * The value comes from outside: check it.
 */
export function answerAppPage<Channel extends keyof AppPageAnswers>(
  messages: HostMessages,
  channel: Channel,
  answer: (value: unknown, sender: MessageSender) => AppPageAnswers[Channel] | Promise<AppPageAnswers[Channel]>,
): Unlisten {
  return messages.handle(channel, (sender, value) => (isZoneA(sender) ? answer(value, sender) : REFUSALS[channel]))
}

/** Listens for one-way messages, from the app page only. */
export function onAppPageMessage(
  messages: HostMessages,
  channel: string,
  listener: (value: unknown, sender: MessageSender) => void,
): Unlisten {
  return messages.on(channel, (sender, value) => {
    if (isZoneA(sender)) listener(value, sender)
  })
}
