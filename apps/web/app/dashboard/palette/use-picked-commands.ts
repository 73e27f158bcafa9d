import type { CommandContext } from '@zenqo/command-kit/command.ts'
import type { CommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import { pick } from '@zenqo/command-kit/pick-commands.ts'
import type { CommandGroup } from '@zenqo/command-kit/rank-commands.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useEffect, useState } from 'react'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import type { Revision } from '../search/use-fresh-search.ts'
import { isInScope, type SearchScope } from './view/search-scopes.ts'

/** The same record as long as nobody asks anything else. */
export interface Question {
  query: string
  scope: SearchScope
  context: CommandContext<AdmittedDb>
}
export interface Answer {
  /** Null as long as it answers none. */
  question: Question | null
  groups: readonly CommandGroup<CommandIntent>[]
}

const NOTHING_YET: Answer = { question: null, groups: [] }
/** Enough that other providers can't take the room of those in the scope. */
const MAX_SCOPED_ITEMS = 100

/** The last answer that came; it may be that to an earlier question. With another `revision` the question is asked again. */
export function usePickedCommands(
  registry: CommandRegistry<PaletteProvider>,
  question: Question,
  revision: Revision,
): Answer {
  const [answer, setAnswer] = useState(NOTHING_YET)
  useEffect(() => {
    const { query, scope, context: ctx } = question
    const asking = new AbortController()
    const { signal } = asking
    const room = scope === 'all' ? {} : { maxTotalItems: MAX_SCOPED_ITEMS }
    void pick({ registry, query, ctx, signal, ...room }).then(({ groups, aborted }) => {
      if (aborted) return
      const shown = groups.filter(({ providerId }) => isInScope(providerId, scope))
      // It is too early to say that there is nothing.
      setAnswer(shown.length === 0 && revision.isReading ? NOTHING_YET : { question, groups: shown })
    })
    return () => asking.abort()
  }, [registry, question, revision])
  return answer
}
