import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { HostMessages } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'
import type { Provisioning } from './provisioning.ts'

/** The app page hands the device credential over, asks about it, and takes it back. */
export function registerAuthIpc(messages: HostMessages, provisioning: Provisioning): void {
  answerAppPage(messages, CH.AUTH_MINT_PROVISION, bundle => provisioning.provision(bundle))
  answerAppPage(messages, CH.AUTH_REVOKE, async userId => ({
    ok: typeof userId === 'string' && (await provisioning.revoke(userId)),
  }))
  answerAppPage(messages, CH.AUTH_SAVED_DEVICE_ID, () => provisioning.savedDeviceId())
  answerAppPage(messages, CH.AUTH_CREDENTIAL_STATE, () => provisioning.credentialState())
}
