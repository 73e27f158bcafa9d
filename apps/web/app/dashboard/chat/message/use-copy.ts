import { useEffect, useState } from 'react'

/** Writes to the clipboard. `isCopied` holds for `feedbackMs` after each write that succeeded. */
export function useCopy(feedbackMs = 1500) {
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), feedbackMs)
    return () => clearTimeout(timer)
  }, [copies, feedbackMs])

  const copy = (text: string) =>
    void navigator.clipboard.writeText(text).then(
      () => setCopies(count => count + 1),
      error => console.warn('Could not write to the clipboard', error),
    )
  return { isCopied: copies > 0, copy }
}
