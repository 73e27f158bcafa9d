import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import type { MentionInputHandle } from '@zenqo/ui/mentions/mention-input.tsx'
import { isSameMentionValue, joinLines, type MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useEffect, useRef, useState } from 'react'

export interface ComposerTextOptions {
  /** Names the unsaved text; see `useUnsavedInput`. */
  field: string
  initial: MentionValue
  /** Called after a save and after a discard. Without it the composer stays, for the next text. */
  onFinished?: (() => void) | undefined
}

/**
 * The text of a new note or reminder. A composer that stays is emptied as soon as its text is being saved, so that the
 * next one can be typed at once; after a failure the text returns.
 */
export function useComposerText({ field, initial, onFinished }: ComposerTextOptions) {
  const input = useRef<MentionInputHandle>(null)
  const [typed, setTyped] = useUnsavedInput<MentionValue>(field)
  /** Kept until all are saved, since a quit can cut that off. */
  const [kept, setKept] = useUnsavedInput<MentionValue>(`${field}.saving`)
  const saving = useRef<MentionValue[]>([])
  /** What returns to the field: texts whose saves have failed, or that a quit has cut off. */
  const unsaved = useRef(kept ? [kept] : [])
  const [busy, setBusy] = useState(false)
  const value = typed ?? initial

  function change(next: MentionValue) {
    setTyped(isSameMentionValue(next, initial) ? null : next)
  }
  function keep() {
    const texts = [...unsaved.current, ...saving.current]
    setKept(texts.length > 0 ? texts.reduce(joinLines) : null)
  }
  // A save can fail while the page is hidden, which has no field then.
  useEffect(putBack)
  function putBack() {
    if (unsaved.current.length === 0 || !input.current) return
    input.current.reset([...unsaved.current, input.current.getValue()].reduce(joinLines))
    unsaved.current = []
    keep()
  }

  function finish() {
    input.current?.reset()
    // The input may have been unmounted during the save.
    setTyped(null)
    if (onFinished) onFinished()
    // The pressed button goes with the text, and the next letters would act as shortcuts.
    else input.current?.focus()
  }
  /** `create` resolves with whether the text was saved. */
  async function save(create: () => Promise<boolean>) {
    if (busy) return
    if (!onFinished) {
      saving.current.push(value)
      keep()
      finish()
      const isSaved = await create()
      saving.current = saving.current.filter(text => text !== value)
      if (!isSaved) unsaved.current.push(value)
      keep()
      putBack()
      return
    }
    setBusy(true)
    const isSaved = await create()
    setBusy(false)
    if (isSaved) finish()
  }
  return { input, value, busy, change, save, discard: finish }
}
