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

interface Press {
  key: string
  former: Node
  next: Node
}

/** Types random keys into the mail, which undo then brings back. */
const typeAnywhere = (mail: string, keys: string[], numRuns: number, check: (press: Press) => void) =>
  assert(
    asyncProperty(array(constantFrom(...keys), { minLength: 8, maxLength: 16 }), async keys => {
      const editor = createEditor({ html: mail, className: '', placeholder: () => '', onChange() {} })
      editor.view.dom.style.whiteSpace = 'pre-wrap'
      document.body.append(editor.view.dom)
      try {
        editor.view.focus()
        for (const key of keys) {
          const former = editor.state.doc
          await userEvent.keyboard(key)
          if (key !== UNDO) check({ key, former, next: editor.state.doc })
          expect(editor.state.selection.empty).toBe(true)
        }
        while (editor.commands.undo());
        expect(editor.getHTML()).toBe(mail)
      } finally {
        editor.destroy()
      }
    }),
    { numRuns, seed: 57 },
  )

test('each key changes the line of the cursor alone, and undo brings all back', () =>
  typeAnywhere(MAIL, KEYS, 20, ({ key, ...documents }) => {
    const [former, next] = [read(documents.former), read(documents.next)]
    expect(countChanged(former.lines, next.lines)).toBeLessThan(key === '{Enter>2/}' ? 4 : 3)
    // Only a typed number begins a list below another one.
    if (!key.endsWith('. ')) expect(next.neighbours).toBeLessThanOrEqual(former.neighbours)
    const letters = countLetters(former.lines) - countLetters(next.lines)
    const lines = former.lines.length - next.lines.length
    if (/Backspace|Delete/.test(key)) expect(['0 0', '1 0', '0 1']).toContain(`${letters} ${lines}`)
    else expect(letters).toBe(key === 'x' ? -1 : 0)
  }))

const ANSWERS = `<ol>${point('a')}</ol><p>on Monday</p><ol start="2">${point('b')}${point('c')}</ol><p>no</p><ol start="4">${point('d')}</ol>`

test('points with answers between them stay numbered without a gap', () =>
  typeAnywhere(
    ANSWERS,
    [...MOVES, '{End}{Enter>2/}so', 'x', '{Enter}', '{Backspace}', '{Delete}', UNDO],
    20,
    ({ next }) => {
      const numbers: number[] = []
      next.forEach(({ type, attrs, childCount }) => {
        if (type.name === 'orderedList')
          for (let point = 0; point < childCount; point++) numbers.push(attrs['start'] + point)
      })
      expect(numbers).toEqual(numbers.map((_, index) => index + 1))
    },
  ))
