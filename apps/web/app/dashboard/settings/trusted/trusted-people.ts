import {
  CIRCLE_ROUTES,
  circleBlockedRowSchema,
  circleLookupSchema,
  circlePeopleSchema,
  circleProblemSchema,
  circleSettingsSchema,
  circleTrustedRowSchema,
  type CirclePeople,
  type CircleSuggestion,
  type CircleTrustedRow,
  type CircleTrustRequest,
} from '@zenqo/contracts/circle.ts'
import type { ResponseSchema, ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus, isRefusal } from '@zenqo/hooks/server/server-error.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'
import { TRUSTED_FAILED } from './trusted-copy.ts'

const TIMEOUT_MS = 20_000

export type CircleResult<Value = unknown> = { ok: true; value: Value } | { ok: false; message: string }

type CircleCall<Value> = ServerRequest & { schema?: ResponseSchema<Value> }

interface Change<Value> {
  /** Returns the lists with the change made. It gets them as they are when the answer arrives. */
  apply(people: CirclePeople, value: Value): CirclePeople
  /** After a lost answer, finds the change in the reloaded lists. Returns nothing if the server didn't make it. */
  find(people: CirclePeople, before: CirclePeople): Value | null | undefined
}

const hasLink = ({ requests, trusted }: CirclePeople, linkId: string) =>
  [...requests, ...trusted].some(row => row.linkId === linkId)

const dropLink = (people: CirclePeople, linkId: string): CirclePeople => ({
  ...people,
  requests: people.requests.filter(row => row.linkId !== linkId),
  trusted: people.trusted.filter(row => row.linkId !== linkId),
})

function putTrusted(people: CirclePeople, row: CircleTrustedRow): CirclePeople {
  const rest = dropLink(people, row.linkId)
  return { ...rest, trusted: [...rest.trusted, row] }
}

const hasBlock = ({ blocked }: CirclePeople, blockId: string) => blocked.some(row => row.blockId === blockId)

const dropBlock = (people: CirclePeople, blockId: string) => people.blocked.filter(row => row.blockId !== blockId)

export function createTrustedPeople({ call, lifetime }: StoreContext, onSignedOut: () => void) {
  const { update, ...store } = createViewState({ people: null as CirclePeople | null, failed: false })
  const nextLoadSignal = supersedingSignals(lifetime)

  function changePeople(change: (people: CirclePeople) => CirclePeople) {
    const { people } = store.getState()
    if (people) update({ people: change(people) })
  }

  async function send<Value>(
    path: string,
    request: CircleCall<Value>,
    change?: Change<Value>,
  ): Promise<CircleResult<Value>> {
    const before = store.getState().people
    try {
      const headers = { accept: 'application/json' }
      const value = await call(path, { method: 'POST', signal: lifetime, timeoutMs: TIMEOUT_MS, headers, ...request })
      if (change) changePeople(people => change.apply(people, value))
      return { ok: true, value }
    } catch (error) {
      if (errorStatus(error) === 401) onSignedOut()
      const made = change && before && !isRefusal(error) ? await findMade(change, before) : null
      if (made) return { ok: true, value: made }
      const problem = isRefusal(error) ? circleProblemSchema.safeParse(error.body).data : undefined
      return { ok: false, message: problem?.error.message ?? TRUSTED_FAILED }
    }
  }

  const read = (signal: AbortSignal): Promise<CircleResult<CirclePeople>> =>
    send(CIRCLE_ROUTES.people, { method: 'GET', signal, schema: circlePeopleSchema })

  async function findMade<Value>({ find }: Change<Value>, before: CirclePeople) {
    const current = await read(lifetime)
    if (!current.ok) return null
    update({ people: current.value })
    return find(current.value, before)
  }

  async function load() {
    const signal = nextLoadSignal()
    update({ failed: false })
    const result = await read(signal)
    if (!signal.aborted) update(result.ok ? { people: result.value } : { failed: true })
  }

  async function request(body: CircleTrustRequest) {
    const isRequested = ({ suggestionId }: CircleSuggestion) => suggestionId === body.suggestionId
    const result = await send(
      CIRCLE_ROUTES.requests,
      { body, schema: circleTrustedRowSchema },
      {
        apply: (people, row) => ({
          ...putTrusted(people, row),
          suggestions: people.suggestions.filter(suggestion => !isRequested(suggestion)),
        }),
        find: ({ trusted, suggestions }, before) =>
          suggestions.some(isRequested)
            ? null
            : trusted.find(({ linkId }) => !before.trusted.some(row => row.linkId === linkId)),
      },
    )
    // It answered a request of theirs, so the other lists may have changed too.
    if (result.ok && result.value.state === 'accepted') void load()
    return result
  }

  async function suggestMe(on: boolean) {
    const change = (suggestMe: boolean) => changePeople(people => ({ ...people, suggestMe }))
    change(on)
    const result = await send(
      CIRCLE_ROUTES.settings,
      { method: 'PUT', body: { suggestMe: on }, schema: circleSettingsSchema },
      {
        apply: (people, settings) => ({ ...people, ...settings }),
        find: people => (people.suggestMe === on ? { suggestMe: on } : null),
      },
    )
    if (!result.ok) change(!on)
    return result
  }

  const endLink = (route: 'decline' | 'cancel' | 'remove') => (linkId: string) =>
    send<unknown>(
      CIRCLE_ROUTES[route](linkId),
      {},
      { apply: people => dropLink(people, linkId), find: people => !hasLink(people, linkId) },
    )

  return {
    ...store,
    load,
    request,
    suggestMe,
    lookup: (query: string, signal: AbortSignal) =>
      send(CIRCLE_ROUTES.lookup, { body: { query }, signal, schema: circleLookupSchema }),
    accept: (linkId: string) =>
      send(
        CIRCLE_ROUTES.accept(linkId),
        { schema: circleTrustedRowSchema },
        { apply: putTrusted, find: people => people.trusted.find(row => row.linkId === linkId) },
      ),
    decline: endLink('decline'),
    cancel: endLink('cancel'),
    remove: endLink('remove'),
    block: (linkId: string) =>
      send(
        CIRCLE_ROUTES.block(linkId),
        { schema: circleBlockedRowSchema },
        {
          apply: (people, row) => ({
            ...dropLink(people, linkId),
            blocked: [...dropBlock(people, row.blockId), row],
          }),
          find: (people, before) =>
            hasLink(people, linkId) ? null : people.blocked.find(({ blockId }) => !hasBlock(before, blockId)),
        },
      ),
    unblock: (blockId: string) =>
      send<unknown>(
        CIRCLE_ROUTES.unblock(blockId),
        { method: 'DELETE' },
        {
          apply: people => ({ ...people, blocked: dropBlock(people, blockId) }),
          find: people => !hasBlock(people, blockId),
        },
      ),
  }
}
export type TrustedPeople = ReturnType<typeof createTrustedPeople>
