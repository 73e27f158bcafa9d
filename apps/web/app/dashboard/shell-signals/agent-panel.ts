/** Asks for the assistant: its panel, or the home screen while that is shown. */
export const OPEN_AGENT_PANEL_EVENT = 'zenqo:open-agent-panel'

export interface OpenAgentPanelRequest {
  /** Where it was asked for, such as "cmd-k". */
  source?: string
  /** A question to begin with. */
  pendingPrompt?: string
  /** Something for the assistant to do at once. */
  pendingAction?: object
}

export const dispatchOpenAgentPanel = (detail: OpenAgentPanelRequest = {}): void =>
  void window.dispatchEvent(new CustomEvent(OPEN_AGENT_PANEL_EVENT, { detail }))
