/** Puts dictated words into the draft, with a space on each side that lacks one. */
export function insertAtCursor(draft: string, heard: string, cursor: number): string {
  const [before, after] = [draft.slice(0, cursor), draft.slice(cursor)]
  return before + (/\S$/.test(before) ? ' ' : '') + heard.trim() + (/^\S/.test(after) ? ' ' : '') + after
}

/** Whether an answer ends with a question, closing quotes and markdown aside. */
export const asksBack = (text: string): boolean => /\?[\s"'”’)\]*_]*$/.test(text)
