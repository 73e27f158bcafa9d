type Place = [child: number, offset: number]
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

  const placeOf = (node: Node, offset: number): Place => [
    [...editor.childNodes].findIndex(child => child.contains(node)),
    offset,
  ]
  function read(): Step {
    const selection = getSelection()
    const range = selection?.rangeCount && editor.contains(selection.anchorNode) ? selection.getRangeAt(0) : null
    return {
      nodes: [...editor.childNodes].map(node => node.cloneNode(true)),
      selected: range && [
        placeOf(range.startContainer, range.startOffset),
        placeOf(range.endContainer, range.endOffset),
      ],
    }
  }
  function select([start, end]: [Place, Place]) {
    const range = document.createRange()
    const nodeAt = ([child]: Place) => editor.childNodes[child] ?? editor
    range.setStart(nodeAt(start), start[1])
    range.setEnd(nodeAt(end), end[1])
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
    const { inputType, data } = event
    // From the application's menu.
    const command = { historyUndo: undo, historyRedo: redo }[inputType]
    if (command) {
      event.preventDefault()
      return command()
    }
    if (inputType !== lastType) add(read(), inputType)
    if (data === ' ') lastType = ''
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
    },
    /** Returns what ends it. */
    listen(): () => void {
      editor.addEventListener('beforeinput', handleInput)
      return () => editor.removeEventListener('beforeinput', handleInput)
    },
  }
}
