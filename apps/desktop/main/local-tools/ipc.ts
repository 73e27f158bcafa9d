import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { HostMessages } from '../../platform/desktop-shell.ts'
import { answerAppPage } from '../shell/channels/app-page.ts'
import type { MacLocalToolHost } from './host.ts'

export function registerMacLocalToolIpc(messages: HostMessages, host: MacLocalToolHost): void {
  answerAppPage(messages, CH.LOCAL_TOOL_IDENTITY, () => host.getIdentity())
  answerAppPage(messages, CH.LOCAL_TOOL_EXECUTE, handle => host.executeHandle(handle))
  answerAppPage(messages, CH.LOCAL_TOOL_RECOVER, failure => host.recoverFailure(failure))
  answerAppPage(messages, CH.LOCAL_TOOL_RECOVER_PENDING, missionId => host.recoverPending(missionId))
  answerAppPage(messages, CH.LOCAL_TOOL_VERIFY_PROVIDER_BINDING, proof => host.verifyProviderBinding(proof))
  answerAppPage(messages, CH.LOCAL_TOOL_CONTINUE, pointer => host.continueChat(pointer))
}
