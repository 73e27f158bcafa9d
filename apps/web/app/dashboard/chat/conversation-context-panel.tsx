/** The people and things of the open conversation. Stub: conversations have no rail data yet. */
export const ChatConversationContextPanel = () => null
