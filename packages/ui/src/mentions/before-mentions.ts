import { insertText, placeCaretBefore, selectedRange } from './editing.ts'
import { isMentionPill } from './pill-element.ts'

function followerOf(node: Node): Node | null {
  const next = node.nextSibling
  return next instanceof Text && !next.data ? followerOf(next) : next
}

function isBeforePill(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  return range?.collapsed === true && isMentionPill(range.startContainer.childNodes[range.startOffset])
}

/**
 * Where a line begins with a mention, the browser writes behind that, and leaves an empty line above it once what stood before
 * it is deleted. Returns what ends this.
 */
export function writeBeforeMentions(editor: HTMLElement): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const findBreaks = () => [...editor.querySelectorAll('br')]
  let known: readonly Element[] = []

  function handleBefore(event: InputEvent) {
    known = findBreaks()
    if (event.inputType !== 'insertText' || !event.data || !isBeforePill(editor)) return
    event.preventDefault()
    insertText(editor, event.data)
    editor.dispatchEvent(new InputEvent('input', { inputType: 'insertText', bubbles: true }))
  }
  function handleInput(event: Event) {
    if (!(event as InputEvent).inputType.startsWith('delete')) return
    for (const added of findBreaks().filter(each => !known.includes(each) && isMentionPill(followerOf(each)))) {
      placeCaretBefore(added)
      added.remove()
    }
  }
  editor.addEventListener('beforeinput', handleBefore, { signal })
  editor.addEventListener('input', handleInput, { signal })
  return () => listeners.abort()
}
