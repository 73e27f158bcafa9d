/*
 * Registers an answer for six channels through which the app page asks for tools on this computer.
 * The answers are constant: they read neither the request nor the host, so
 * `registerMacLocalToolIpc` takes only `messages` from its arguments. Requests pass through
 * `answerAppPage` first, which gives other senders the channel's refusal instead.
 */
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { LocalToolExecuteResult } from '@zenqo/contracts/local-tools/host-answers.ts'
import type { HostMessages } from '../../../../platform/desktop-shell.ts'
import type { LinkedInEngine } from '../../../linkedin/engine.ts'
import type { ServerTransport } from '../../../server/transport.ts'
import { answerAppPage } from '../../channels/app-page.ts'
import type { MacStorage } from '../../storage/mac-storage.ts'
import type { SecretsVault } from '../../storage/secrets-vault.ts'

// Where the agent's tools on this computer go. Without them the agent hears that this device cannot run any.

/** Ends what was begun under a device credential that is no longer the current one. */
export class MacLocalToolCredentialLifecycle {
  transition(): void {}
}

export interface LocalToolHost {}

export const createMacLocalToolHost: (deps: {
  storage: MacStorage
  vault: SecretsVault
  serverTransport: ServerTransport
  linkedinHttp: LinkedInEngine['localToolHttp']
  linkedinSession: LinkedInEngine['session']
  credentialLifecycle: MacLocalToolCredentialLifecycle
  runWithProviderLease: LinkedInEngine['runWithForegroundProviderLease']
}) => LocalToolHost = () => ({})

/**
 * One object serves both the execute and the recover channel, so it must not be changed in place.
 */
const UNAVAILABLE: LocalToolExecuteResult = {
  ok: false,
  code: 'session_unavailable',
  continuation: null,
  failure: null,
}

export const registerMacLocalToolIpc: (messages: HostMessages, host: LocalToolHost) => void = messages => {
  answerAppPage(messages, CH.LOCAL_TOOL_IDENTITY, () => null)
  answerAppPage(messages, CH.LOCAL_TOOL_EXECUTE, () => UNAVAILABLE)
  answerAppPage(messages, CH.LOCAL_TOOL_RECOVER, () => UNAVAILABLE)
  // Succeeds with an empty list, unlike its neighbours: the page learns that nothing is waiting to
  // be continued, not that the lookup failed.
  answerAppPage(messages, CH.LOCAL_TOOL_RECOVER_PENDING, () => ({ ok: true, continuations: [], unresolvedCount: 0 }))
  answerAppPage(messages, CH.LOCAL_TOOL_VERIFY_PROVIDER_BINDING, () => ({
    ok: false,
    current: false,
    code: 'not_authenticated',
  }))
  // Shaped like an HTTP response, with the body already serialised. Status 503 keeps it apart from
  // the 403 that a foreign sender gets.
  answerAppPage(messages, CH.LOCAL_TOOL_CONTINUE, () => ({
    status: 503,
    body: JSON.stringify({ error: 'host_unavailable' }),
    conversationId: null,
  }))
}
