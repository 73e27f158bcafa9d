/** Adds a question below what the user has typed, unless that is the same. */
export const addToDraft = (text: string) => (draft: string) => [...new Set([draft.trim(), text])].join('\n').trim()

/** Removes a question that still stands on lines of its own. */
export const removeFromDraft = (text: string) => (draft: string) =>
  `\n${draft}\n`.replace(`\n${text}\n`, '\n').slice(1, -1)
