import { insertText, selectedText } from './editing.ts'
import { selectBeside } from './selecting.ts'

/** What is deleted where nothing is selected. */
const REACHES: Readonly<Record<string, readonly [direction: string, unit: string]>> = {
  deleteContentBackward: ['backward', 'character'],
  deleteContentForward: ['forward', 'character'],
  deleteWordBackward: ['backward', 'word'],
  deleteWordForward: ['forward', 'word'],
  deleteSoftLineBackward: ['backward', 'lineboundary'],
  deleteSoftLineForward: ['forward', 'lineboundary'],
  deleteHardLineBackward: ['backward', 'paragraphboundary'],
  deleteHardLineForward: ['forward', 'paragraphboundary'],
}

/**
 * Deletes, and replaces, what is selected. Beside a mention the browser itself would take more than that, and give new words
 * the look of the mention that they replace. Returns what ends this.
 */
export function deleteByScript(editor: HTMLElement): () => void {
  function handleBefore(event: InputEvent) {
    const selection = getSelection()
    const reach = REACHES[event.inputType]
    const text = event.inputType === 'insertText' && !selection?.isCollapsed ? event.data : null
    if (event.defaultPrevented || !selection || !(reach || text)) return
    event.preventDefault()
    if (reach && !selectedText(editor)) selectBeside(selection, ...reach)
    // The start of a line reaches to the one above.
    if (reach && !selectedText(editor)) selectBeside(selection, reach[0], 'character')
    insertText(editor, text ?? '')
    editor.dispatchEvent(new InputEvent('input', { inputType: event.inputType, bubbles: true }))
  }
  editor.addEventListener('beforeinput', handleBefore)
  return () => editor.removeEventListener('beforeinput', handleBefore)
}
