/** The way down to a node, by the indexes of the children, and the offset there. */
type Place = readonly number[]
/** The document before a change, with its selection. */
interface Step {
  nodes: Node[]
  selected: [start: Place, end: Place] | null
}

const MAX_STEPS = 200

/**
 * Undo and redo for an editor that scripts change too, as with a mention. The browser's own takes back the wrong words then.
 * What is typed of one word, or deleted in one go, is one step.
 */
export function createEditHistory(editor: HTMLElement, onRestore: () => void) {
  let past: Step[] = []
  let future: Step[] = []
  let lastType = ''
  /** Where the last key has left the caret. */
  let lastPlace = ''

  function placeOf(node: Node, offset: number): Place {
    if (node === editor) return [offset]
    const parent = node.parentNode!
    const index = [...parent.childNodes].indexOf(node as ChildNode)
    return [...placeOf(parent, index), offset]
  }
  const nodeAt = (place: Place) => place.slice(0, -1).reduce<Node>((node, child) => node.childNodes[child]!, editor)
  function readSelection(): Step['selected'] {
    const selection = getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null
    if (!range || !editor.contains(range.commonAncestorContainer)) return null
    return [placeOf(range.startContainer, range.startOffset), placeOf(range.endContainer, range.endOffset)]
  }
  const read = (): Step => ({
    nodes: [...editor.childNodes].map(node => node.cloneNode(true)),
    selected: readSelection(),
  })
  function select([start, end]: [Place, Place]) {
    const range = document.createRange()
    range.setStart(nodeAt(start), start.at(-1)!)
    range.setEnd(nodeAt(end), end.at(-1)!)
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(range)
  }
  function add(step: Step, type: string) {
    past = [...past, step].slice(-MAX_STEPS)
    future = []
    lastType = type
  }
  function restore(from: Step[], to: Step[]) {
    const step = from.pop()
    if (!step) return
    to.push(read())
    lastType = ''
    editor.replaceChildren(...step.nodes)
    if (step.selected) select(step.selected)
    onRestore()
  }
  const undo = () => restore(past, future)
  const redo = () => restore(future, past)

  function handleInput(event: InputEvent) {
    // The application cancels an undo that the browser sends to a field without the focus.
    if (event.defaultPrevented) return
    const { inputType, data, isComposing } = event
    // From the application's menu.
    const command = { historyUndo: undo, historyRedo: redo }[inputType]
    if (command) {
      event.preventDefault()
      return command()
    }
    // What is typed over a selection, or in another place, is a step of its own.
    const hasMoved = !isComposing && String(readSelection()) !== lastPlace
    if (inputType !== lastType || hasMoved) add(read(), inputType)
    if (data === ' ') lastType = ''
  }
  function keepPlace() {
    lastPlace = String(readSelection())
  }
  /** Each composition of an input method is a step of its own. */
  function endStep() {
    lastType = ''
  }

  return {
    undo,
    redo,
    /** Runs a script's change as one step. It returns false if it changed nothing. */
    change(run: () => boolean | void): boolean {
      const step = read()
      if (run() === false) return false
      add(step, '')
      return true
    },
    forget() {
      past = []
      future = []
      lastType = ''
    },
    /** Returns what ends it. */
    listen(): () => void {
      const listeners = new AbortController()
      const { signal } = listeners
      editor.addEventListener('beforeinput', handleInput, { signal })
      editor.addEventListener('input', keepPlace, { signal })
      editor.addEventListener('compositionstart', endStep, { signal })
      return () => listeners.abort()
    },
  }
}
