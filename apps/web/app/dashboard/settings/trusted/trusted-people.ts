import {
  CIRCLE_ROUTES,
  circleBlockedRowSchema,
  circleLookupSchema,
  circlePeopleSchema,
  circleProblemSchema,
  circleSettingsSchema,
  circleTrustedRowSchema,
  type CirclePeople,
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

const dropLink = (people: CirclePeople, linkId: string): CirclePeople => ({
  ...people,
  requests: people.requests.filter(row => row.linkId !== linkId),
  trusted: people.trusted.filter(row => row.linkId !== linkId),
})

function putTrusted(people: CirclePeople, row: CircleTrustedRow): CirclePeople {
  const rest = dropLink(people, row.linkId)
  return { ...rest, trusted: [...rest.trusted, row] }
}

const dropBlock = (people: CirclePeople, blockId: string) => people.blocked.filter(row => row.blockId !== blockId)

export function createTrustedPeople({ call, lifetime }: StoreContext, onSignedOut: () => void) {
  const { update, ...store } = createViewState({ people: null as CirclePeople | null, failed: false })
  const nextLoadSignal = supersedingSignals(lifetime)

  function changePeople(change: (people: CirclePeople) => CirclePeople) {
    const { people } = store.getState()
    if (people) update({ people: change(people) })
  }

  /** On success, applies `effect` to the lists as they are by then. */
  async function send<Value>(
    path: string,
    request: CircleCall<Value>,
    effect?: (people: CirclePeople, value: Value) => CirclePeople,
  ): Promise<CircleResult<Value>> {
    try {
      const headers = { accept: 'application/json' }
      const value = await call(path, { method: 'POST', signal: lifetime, timeoutMs: TIMEOUT_MS, headers, ...request })
      if (effect) changePeople(people => effect(people, value))
      return { ok: true, value }
    } catch (error) {
      if (errorStatus(error) === 401) onSignedOut()
      const problem = isRefusal(error) ? circleProblemSchema.safeParse(error.body).data : undefined
      return { ok: false, message: problem?.error.message ?? TRUSTED_FAILED }
    }
  }

  async function load() {
    const signal = nextLoadSignal()
    update({ failed: false })
    const result = await send(CIRCLE_ROUTES.people, { method: 'GET', signal, schema: circlePeopleSchema })
    if (!signal.aborted) update(result.ok ? { people: result.value } : { failed: true })
  }

  async function request(body: CircleTrustRequest) {
    const result = await send(CIRCLE_ROUTES.requests, { body, schema: circleTrustedRowSchema }, (people, row) => ({
      ...putTrusted(people, row),
      suggestions: people.suggestions.filter(({ suggestionId }) => suggestionId !== body.suggestionId),
    }))
    // It answered a request of theirs, so the other lists may have changed too.
    if (result.ok && result.value.state === 'accepted') void load()
    return result
  }

  async function suggestMe(on: boolean) {
    changePeople(people => ({ ...people, suggestMe: on }))
    const body = { suggestMe: on }
    const result = await send(CIRCLE_ROUTES.settings, { method: 'PUT', body, schema: circleSettingsSchema })
    changePeople(people => ({ ...people, suggestMe: result.ok ? result.value.suggestMe : !on }))
    return result
  }

  const endLink = (route: 'decline' | 'cancel' | 'remove') => (linkId: string) =>
    send(CIRCLE_ROUTES[route](linkId), {}, people => dropLink(people, linkId))

  return {
    ...store,
    load,
    request,
    suggestMe,
    lookup: (query: string, signal: AbortSignal) =>
      send(CIRCLE_ROUTES.lookup, { body: { query }, signal, schema: circleLookupSchema }),
    accept: (linkId: string) =>
      send(CIRCLE_ROUTES.accept(linkId), { schema: circleTrustedRowSchema }, (people, row) =>
        putTrusted(dropLink(people, linkId), row),
      ),
    decline: endLink('decline'),
    cancel: endLink('cancel'),
    remove: endLink('remove'),
    block: (linkId: string) =>
      send(CIRCLE_ROUTES.block(linkId), { schema: circleBlockedRowSchema }, (people, row) => ({
        ...dropLink(people, linkId),
        blocked: [...dropBlock(people, row.blockId), row],
      })),
    unblock: (blockId: string) =>
      send(CIRCLE_ROUTES.unblock(blockId), { method: 'DELETE' }, people => ({
        ...people,
        blocked: dropBlock(people, blockId),
      })),
  }
}
export type TrustedPeople = ReturnType<typeof createTrustedPeople>
