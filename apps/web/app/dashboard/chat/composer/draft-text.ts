/** Puts dictated words into the draft, with a space on each side that lacks one. The cursor ends behind the words. */
export function insertAtCursor(draft: string, heard: string, cursor: number): { text: string; cursor: number } {
  const place = Math.max(0, cursor)
  const [before, after] = [draft.slice(0, place), draft.slice(place)]
  const head = before + (/\S$/.test(before) ? ' ' : '') + heard.trim()
  return { text: head + (/^\S/.test(after) ? ' ' : '') + after, cursor: head.length }
}

/** Whether an answer ends with a question, closing quotes and markdown aside. */
export const asksBack = (text: string): boolean => /\?[\s"'”’)\]*_]*$/.test(text)
