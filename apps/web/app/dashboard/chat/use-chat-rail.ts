/** What the shown conversation has for the rail. Stub: conversations have no rail data yet. */
export const useChatRail = (_isConversationShown: boolean): 'none' | 'context' | 'history' => 'none'
