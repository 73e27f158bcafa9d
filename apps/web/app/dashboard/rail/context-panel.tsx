// Where the rail to the right of the page goes. Without it nothing opens there.

export interface ContextPanelDispatch {
  setActiveChatConversation(conversationId: string | null): void
  /** `pending`: a question, or something for the assistant to do. */
  showAgent(source: string, pending?: string | object): void
  showEventDetails(eventId: string): void
}

const NO_PANEL: ContextPanelDispatch = { setActiveChatConversation() {}, showAgent() {}, showEventDetails() {} }

export const useContextPanelDispatch = (): ContextPanelDispatch => NO_PANEL
