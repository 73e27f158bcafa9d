/** Adds a question below what the user has typed, unless that is the same. */
export const addToDraft = (text: string) => (draft: string) => [...new Set([draft.trim(), text])].join('\n').trim()
