import { MENTION_ATTR } from './pill-element.ts'

/** The browser paints only selected text, and a mention would be deleted that seems to stay. Returns what ends this. */
export function markSelectedMentions(editor: HTMLElement): () => void {
  function mark() {
    const selection = getSelection()
    for (const pill of editor.querySelectorAll(`[${MENTION_ATTR}]`))
      pill.toggleAttribute('data-selected', selection?.isCollapsed === false && selection.containsNode(pill))
  }
  document.addEventListener('selectionchange', mark)
  return () => document.removeEventListener('selectionchange', mark)
}
