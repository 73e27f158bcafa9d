import type { Stop } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { scopeHeaders } from '@zenqo/hooks/scope-headers.ts'
import { SELF_IDENTITY_UPDATED_EVENT } from '../../shell-signals/signals.ts'
import { type CardFacts, cardFactsSchema } from '@zenqo/contracts/card-facts.ts'

const PROFILE = '/api/identity/profile'
const TIMEOUT_MS = 15_000

/** Reports the facts of the user's card, now and whenever it may have changed. Null: there is none. */
export function followCardFacts(scope: AccountScope, listener: (facts: CardFacts | null) => void): Stop {
  const controller = new AbortController()
  const { signal } = controller
  let running = new AbortController()

  async function refresh() {
    running.abort()
    running = new AbortController()
    const requestSignal = AbortSignal.any([signal, running.signal])
    try {
      const facts = await fetchCardFacts(scope, requestSignal)
      if (!requestSignal.aborted && facts !== undefined) listener(facts)
    } catch {
      // The listener keeps the last facts, and the next event tries again.
    }
  }

  for (const event of [SELF_IDENTITY_UPDATED_EVENT, 'focus', 'online']) {
    window.addEventListener(event, refresh, { signal })
  }
  function refreshWhenShown() {
    if (!document.hidden) void refresh()
  }
  document.addEventListener('visibilitychange', refreshWhenShown, { signal })
  void refresh()
  return () => controller.abort()
}

/** Undefined when the server can't tell now. */
async function fetchCardFacts(scope: AccountScope, signal: AbortSignal): Promise<CardFacts | null | undefined> {
  const response = await fetch(PROFILE, {
    cache: 'no-store',
    headers: scopeHeaders(scope),
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
  })
  if (response.status === 401 || response.status === 404) return null
  return response.ok ? cardFactsSchema.parse(await response.json()) : undefined
}
