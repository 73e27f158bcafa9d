import { array, assert, asyncProperty, constantFrom } from 'fast-check'
import { createRef } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { MentionInput, type MentionInputHandle } from './mention-input.tsx'
import type { MentionValue } from './mention-value.ts'

/** A text in which "@" is a mention, with its selection. */
interface Model {
  text: string
  anchor: number
  focus: number
}

const MENTION = '@Al'
const toValue = (text: string): MentionValue => ({
  plainText: text.replaceAll('@', MENTION),
  mentions: [...text.matchAll(/@/g)].map(({ index }, place) => ({
    contactId: 'a',
    name: 'Al',
    offset: index + place * (MENTION.length - 1),
    length: MENTION.length,
  })),
})

function replace({ text, anchor, focus }: Model, words: string, before = 0, behind = 0): Model {
  const isEmpty = anchor === focus
  const from = Math.max(0, Math.min(anchor, focus) - (isEmpty ? before : 0))
  const to = Math.max(anchor, focus) + (isEmpty ? behind : 0)
  return { text: text.slice(0, from) + words + text.slice(to), anchor: from + words.length, focus: from + words.length }
}
const moveTo = (model: Model, place: number): Model => ({ ...model, anchor: place, focus: place })
const lineStart = ({ text, focus }: Model) => text.slice(0, focus).lastIndexOf('\n') + 1
const lineEnd = ({ text, focus }: Model) => focus + text.slice(focus).split('\n')[0]!.length

const KEYS: Readonly<Record<string, (model: Model) => Model>> = {
  x: model => replace(model, 'x'),
  ' ': model => replace(model, ' '),
  '{Enter}': model => replace(model, '\n'),
  '{Backspace}': model => replace(model, '', 1),
  '{Delete}': model => replace(model, '', 0, 1),
  '{Home}': model => moveTo(model, lineStart(model)),
  '{End}': model => moveTo(model, lineEnd(model)),
  '{ArrowLeft}': model =>
    moveTo(model, model.anchor === model.focus ? Math.max(0, model.focus - 1) : Math.min(model.anchor, model.focus)),
  '{ArrowRight}': model =>
    moveTo(
      model,
      model.anchor === model.focus ? Math.min(model.text.length, model.focus + 1) : Math.max(model.anchor, model.focus),
    ),
  '{Shift>}{ArrowLeft}{/Shift}': model => ({ ...model, focus: Math.max(0, model.focus - 1) }),
  '{Shift>}{ArrowRight}{/Shift}': model => ({ ...model, focus: Math.min(model.text.length, model.focus + 1) }),
}
const TEXTS = ['@ and @\n@', '@\n@ c', 'a\n\n@ b\n', 'a @\nb', '\n@']

test('keys change a text with mentions as they do any other', async () => {
  const ref = createRef<MentionInputHandle>()
  render(<MentionInput ref={ref} autoFocus submitOnEnter={false} />)
  await assert(
    asyncProperty(
      constantFrom(...TEXTS),
      array(constantFrom(...Object.keys(KEYS)), { maxLength: 12 }),
      async (text, keys) => {
        ref.current!.reset(toValue(text))
        await userEvent.keyboard('{Control>}{Home}{/Control}')
        let model: Model = { text, anchor: 0, focus: 0 }
        for (const key of keys) {
          model = KEYS[key]!(model)
          // Between two mentions side by side, the caret takes two steps.
          if (model.text.includes('@@')) return
          await userEvent.keyboard(key)
          expect(ref.current!.getValue()).toEqual(toValue(model.text))
        }
      },
    ),
    { numRuns: 40 },
  )
})
