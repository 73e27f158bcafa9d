import type { HomeRowWorkingContext } from '@zenqo/contracts/chat/prepared-ask.ts'

/** A turn for the assistant to start as soon as its chat is ready. */
export type PendingAgentAction =
  | { kind: 'prompt'; text: string }
  | { kind: 'meeting_prep'; eventId: string; title: string | null }
  | { kind: 'mail_reply'; messageId: string; accountId: string | null; subject: string | null }
  | ({ kind: 'prepared_ask'; source: Pick<HomeRowWorkingContext, 'tile' | 'rowId'> } & Pick<
      HomeRowWorkingContext,
      'act' | 'subject' | 'need' | 'signal' | 'peer' | 'via'
    >)

/** Asks for the assistant: its panel, or the home screen while that is shown. */
export const OPEN_AGENT_PANEL_EVENT = 'zenqo:open-agent-panel'

export interface OpenAgentPanelRequest {
  /** Where it was asked for, such as "cmd-k". */
  source?: string
  /** A question to begin with. */
  pendingPrompt?: string
  /** Something for the assistant to do at once. */
  pendingAction?: PendingAgentAction
}

export const dispatchOpenAgentPanel = (detail: OpenAgentPanelRequest = {}): void =>
  void window.dispatchEvent(new CustomEvent(OPEN_AGENT_PANEL_EVENT, { detail }))
