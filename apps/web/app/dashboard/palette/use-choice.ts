import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CommandIntent, PaletteCommand } from './intents/command-intent.ts'
import type { Question } from './use-picked-commands.ts'

/** A row that the user means under one question. Null is the first row, whichever that turns out to be. */
interface Meant {
  question: Question
  id: string | null
}

export interface ChoiceOptions {
  question: Question
  /** In sight. Those of an earlier question stay until the next are there. */
  rows: readonly PaletteCommand[]
  /** Whether they answer this question. */
  isCurrent: boolean
  onChoose: (intent: CommandIntent) => void
}

/**
 * Which row is active, and what choosing does. Only rows of the present question act: a choice that comes before them
 * waits, and is forgotten when the user asks something else, or when the row that was meant isn't among them.
 */
export function useChoice({ question, rows, isCurrent, onChoose }: ChoiceOptions) {
  const [moved, setMoved] = useState<Meant | null>(null)
  const movedTo = rows.find(({ id }) => moved?.question === question && id === moved.id)
  const waiting = useRef<Meant | null>(null)

  function act(id: string | null) {
    const row = id === null ? rows[0] : rows.find(row => row.id === id)
    if (row) onChoose(row.intent)
  }
  const endWait = useEffectEvent(() => {
    const meant = waiting.current
    waiting.current = null
    if (meant?.question === question) act(meant.id)
  })
  useEffect(() => {
    if (isCurrent) endWait()
  }, [isCurrent])

  return {
    activeId: (movedTo ?? rows[0])?.id ?? null,
    moveTo: (id: string) => setMoved({ question, id: id === rows[0]?.id ? null : id }),
    /** Without an id, the active row. */
    choose(id = movedTo?.id ?? null) {
      if (isCurrent) act(id)
      else waiting.current = { question, id }
    },
  }
}
