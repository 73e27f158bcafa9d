export const askPath = (askId: string) => `/api/asks/${encodeURIComponent(askId)}`
export const chatDraftPath = (draftId: string) => `/api/chat/drafts/${encodeURIComponent(draftId)}`
