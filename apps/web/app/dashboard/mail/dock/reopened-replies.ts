/** By the message that the reader opens: the reply whose dock is gone, and which the next one is to continue. */
const reopened = new Map<string, string>()

export const reopenReply = (messageId: string, draftId: string) => void reopened.set(messageId, draftId)
export const reopenedReply = (messageId: string) => reopened.get(messageId)
export const forgetReopenedReply = (messageId: string) => void reopened.delete(messageId)
