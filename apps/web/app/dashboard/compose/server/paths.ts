/**
 * Builds API paths, encoding each id so that a slash in it stays within its segment.
 */
export const askPath = (askId: string) => `/api/asks/${encodeURIComponent(askId)}`
export const sendStatusPath = (id: string) => `/api/chat/actions/send-status/${encodeURIComponent(id)}`
export const chatDraftPath = (draftId: string) => `/api/chat/drafts/${encodeURIComponent(draftId)}`
