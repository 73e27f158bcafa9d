import { array, assert, asyncProperty, constantFrom } from 'fast-check'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createEditor } from './create-editor.ts'
import { docProseText } from './prose-text.ts'

function open(html: string) {
  const editor = createEditor({ html, className: '', placeholder: () => '', onChange() {} })
  editor.view.dom.style.whiteSpace = 'pre-wrap'
  document.body.append(editor.view.dom)
  return editor
}

const point = (text: string, dashes = '') => `<li><p>${text}</p>${dashes && `<ul>${dashes}</ul>`}</li>`

test('lists that an edit brings together count on, and Undo parts them', () => {
  const html = `<ol>${point('a')}${point('b')}</ol><p>so</p><ol>${point('c')}</ol><p>Bye</p>`
  const editor = open(html)
  onTestFinished(() => editor.destroy())
  editor.commands.deleteRange({ from: 12, to: 16 })
  expect(docProseText(editor.state.doc)).toBe('1. a\n2. b\n3. c\nBye')
  editor.commands.undo()
  expect(editor.getHTML()).toBe(html)
})

const MAIL = `<p>hi</p><ol>${point('a', point('b') + point('c'))}${point('d', point('e'))}${point('f')}</ol><p>bye</p>`
const UNDO = '{Control>}z{/Control}'
const MOVES = ['{ArrowUp}', '{ArrowDown}', '{ArrowDown>3/}', '{Home}', '{End}']
const KEYS = [...MOVES, 'x', '{Enter}', '{Enter>2/}', '{Backspace}', '{Delete}', '{Delete}', UNDO]

test('no key loses another letter of nested lists than the one beside the caret, and Undo brings all back', () =>
  assert(
    asyncProperty(array(constantFrom(...KEYS), { minLength: 8, maxLength: 16 }), async keys => {
      const editor = open(MAIL)
      const countLetters = () => editor.state.doc.textContent.length
      try {
        editor.view.focus()
        for (const key of keys) {
          const former = countLetters()
          await userEvent.keyboard(key)
          const added = countLetters() - former
          if (/Backspace|Delete/.test(key)) expect([0, -1]).toContain(added)
          else if (key !== UNDO) expect(added).toBe(key === 'x' ? 1 : 0)
          // The next key would replace what is selected unseen.
          expect(editor.state.selection.empty).toBe(true)
        }
        while (editor.commands.undo());
        expect(editor.getHTML()).toBe(MAIL)
      } finally {
        editor.destroy()
      }
    }),
    { numRuns: 40, seed: 57 },
  ))
