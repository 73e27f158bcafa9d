import { createDocument } from '@tiptap/react'
import { array, assert, constantFrom, letrec, oneof, property } from 'fast-check'
import { expect, onTestFinished, test } from 'vitest'
import { createEditor } from './create-editor.ts'
import { replaceChanges } from './replace-changes.ts'

function open() {
  const editor = createEditor({ html: '', className: '', placeholder: () => '', onChange() {} })
  onTestFinished(() => editor.destroy())
  return (former: string, next: string) => {
    editor.commands.setContent(former)
    const [{ tr, doc }, target] = [editor.state, createDocument(next, editor.schema)]
    replaceChanges(tr, target)
    return { tr, doc, target }
  }
}

const WORDS = ['a', 'aa ', 'b', '😀', '😁', '<b>a</b>', '<a href="https://a.example">b</a>', '<img src="data:,">']
const words = array(constantFrom(...WORDS), { maxLength: 4 }).map(parts => parts.join(''))
const { blocks } = letrec<{ blocks: string; block: string }>(tie => ({
  blocks: array(tie('block'), { maxLength: 5 }).map(parts => parts.join('')),
  block: oneof(
    { maxDepth: 3 },
    words.map(text => `<p>${text}</p>`),
    constantFrom('<h1>a</h1>', '<hr>', '<pre><code>a</code></pre>'),
    tie('blocks').map(inner => `<ul><li><p>a</p>${inner}</li><li><p>b</p></li></ul>`),
    tie('blocks').map(inner => `<ol><li><p></p>${inner}</li></ol>`),
    tie('blocks').map(inner => `<blockquote>${inner}</blockquote>`),
  ),
}))

test('the changes turn any text into the next one', () => {
  const change = open()
  assert(
    property(blocks, blocks, (former, next) => {
      const { tr, target } = change(former, next)
      expect(tr.doc.toJSON()).toEqual(target.toJSON())
    }),
    { numRuns: 1000 },
  )
})

test.each([
  [
    'corrections above and below',
    '<p>Dear Ada,</p><p>Two years.|</p><p>By Friday?</p>',
    '<p>Hello Ada,</p><p>Two years.|</p><p>By Monday?</p>',
  ],
  [
    'a paragraph divided before the caret',
    '<p>A</p><p>B</p><p>In May.In Oslo.|</p>',
    '<p>C</p><p>B</p><p>In May.</p><p>In Oslo.|</p>',
  ],
  ['neighbours corrected', '<p>A</p><p>In Oslo| on Friday</p>', '<p>B</p><p>In Oslo| on Monday</p>'],
  [
    'a paragraph less, and a list item more',
    '<p>A</p><p>B</p><ul><li><p>C|</p></li></ul><p>D</p>',
    '<p>B</p><ul><li><p>E</p></li><li><p>C|</p></li></ul><p>F</p>',
  ],
])('a caret stays beside its words: %s', (_, former, next) => {
  const caretIn = (doc: { content: { size: number }; textBetween(from: number, to: number): string }) =>
    Array.from({ length: doc.content.size }, (_, at) => at).find(at => doc.textBetween(at, at + 1) === '|')!
  const { tr, doc, target } = open()(former, next)
  expect(tr.mapping.map(caretIn(doc))).toBe(caretIn(target))
})
