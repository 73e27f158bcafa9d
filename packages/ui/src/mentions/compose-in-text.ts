/** Of no width, and gone once the word is written. */
const PLACEHOLDER = '\u200b'

/**
 * Gives an input method a text to write in. Between mentions and lines, the browser would keep its first letter twice, and of
 * what is selected it would leave a mention standing. Returns what ends this.
 */
export function composeInText(editor: HTMLElement): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  let text: Text | null = null

  function handleStart() {
    const selection = getSelection()
    if (!selection) return
    if (!selection.isCollapsed)
      editor.dispatchEvent(new InputEvent('beforeinput', { inputType: 'deleteContentBackward', cancelable: true }))
    if (selection.focusNode !== editor) return
    text = document.createTextNode(PLACEHOLDER)
    selection.getRangeAt(0).insertNode(text)
    selection.collapse(text, text.length)
  }
  function handleEnd() {
    if (text?.data.startsWith(PLACEHOLDER)) text.deleteData(0, PLACEHOLDER.length)
    text = null
    editor.dispatchEvent(new InputEvent('input', { inputType: 'insertCompositionText', bubbles: true }))
  }
  editor.addEventListener('compositionstart', handleStart, { signal })
  editor.addEventListener('compositionend', handleEnd, { signal })
  return () => listeners.abort()
}
