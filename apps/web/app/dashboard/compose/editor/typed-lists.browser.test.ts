import type { Node } from '@tiptap/pm/model'
import { array, assert, asyncProperty, constantFrom } from 'fast-check'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createEditor } from './create-editor.ts'

const point = (text: string, dashes = '') => `<li><p>${text}</p>${dashes && `<ul>${dashes}</ul>`}</li>`
const MAIL = `<p>hi</p><ol>${point('a', point('b') + point('c'))}${point('d', point('e'))}${point('f')}</ol><p>bye</p>`

const UNDO = '{Control>}z{/Control}'
const MOVES = ['{ArrowUp}', '{ArrowDown}', '{ArrowDown>3/}', '{Home}', '{End}']
const KEYS = [...MOVES, 'x', '1. ', '2. ', '- ', '{Enter}', '{Enter>2/}', '{Backspace}', '{Delete}', '{Delete}', UNDO]

interface Lines {
  /** Each line behind a capital for the kind of its list. */
  lines: string[]
  /** How many lists stand directly below one of their kind. */
  neighbours: number
}

function read(document: Node): Lines {
  const read: Lines = { lines: [], neighbours: 0 }
  document.descendants((node, start, parent, index) => {
    const isList = node.type.name.endsWith('List')
    if (isList && parent?.maybeChild(index - 1)?.type === node.type) read.neighbours++
    if (!node.isTextblock) return
    const place = document.resolve(start)
    const isPoint = place.depth > 0 && place.index() === 0
    read.lines.push(`${isPoint ? place.node(-1).type.name[0]!.toUpperCase() : ''}${node.textContent}`)
  })
  return read
}

function countChanged(former: string[], next: string[]): number {
  const shorter = Math.min(former.length, next.length)
  let [start, end] = [0, 0]
  while (start < shorter && former[start] === next[start]) start++
  while (end < shorter - start && former.at(-1 - end) === next.at(-1 - end)) end++
  return Math.max(former.length, next.length) - start - end
}

const countLetters = (lines: string[]) => lines.join('').replace(/[^a-z]/g, '').length

test('each key changes the line of the cursor alone, and undo brings all back', async () => {
  await assert(
    asyncProperty(array(constantFrom(...KEYS), { minLength: 8, maxLength: 16 }), async keys => {
      const editor = createEditor({ html: MAIL, className: '', placeholder: () => '', onChange() {} })
      editor.view.dom.style.whiteSpace = 'pre-wrap'
      document.body.append(editor.view.dom)
      try {
        editor.view.focus()
        for (const key of keys) {
          const former = read(editor.state.doc)
          await userEvent.keyboard(key)
          const next = read(editor.state.doc)
          if (key === UNDO) continue
          expect(editor.state.selection.empty).toBe(true)
          expect(countChanged(former.lines, next.lines)).toBeLessThan(key === '{Enter>2/}' ? 4 : 3)
          // Only a typed number begins a list below another one.
          if (!key.endsWith('. ')) expect(next.neighbours).toBeLessThanOrEqual(former.neighbours)
          const letters = countLetters(former.lines) - countLetters(next.lines)
          const lines = former.lines.length - next.lines.length
          if (/Backspace|Delete/.test(key)) expect(['0 0', '1 0', '0 1']).toContain(`${letters} ${lines}`)
          else expect(letters).toBe(key === 'x' ? -1 : 0)
        }
        while (editor.commands.undo());
        expect(editor.getHTML()).toBe(MAIL)
      } finally {
        editor.destroy()
      }
    }),
    { numRuns: 20, seed: 57 },
  )
})
