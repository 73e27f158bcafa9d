/*
 * Works out what the user can still connect and how far each kind has come in the first run. Both
 * answers are computed from the state passed in, so they hold only for that snapshot.
 */
import { ALL_CONNECTIONS, mailKind, MULTI_ACCOUNT, type ConnectionKind } from '../kinds.ts'
import { isMailSyncing, linkedinAttention } from '../store/attention.ts'
import type { ConnectionsState } from '../store/state.ts'

/** Where a kind is connected: here, in the iPhone app, or in the Mac app. */
type OfferTrail = 'add' | 'phone' | 'mac'

export interface AvailableRowData {
  key: ConnectionKind
  trail: OfferTrail
  attention: boolean
}

/**
 * Contacts point to the phone on every host. WhatsApp points to the Mac app unless the page
 * already runs in it, where it can be added directly.
 */
export function offerTrail(kind: ConnectionKind, onMac: boolean): OfferTrail {
  if (kind === 'contacts') return 'phone'
  return kind === 'whatsapp' && !onMac ? 'mac' : 'add'
}

/** The kinds that can still be added. */
export const availableRows = (connected: readonly { kind: ConnectionKind }[], state: ConnectionsState) =>
  ALL_CONNECTIONS.filter(kind => MULTI_ACCOUNT.has(kind) || !connected.some(row => row.kind === kind)).map(
    (kind): AvailableRowData => ({
      key: kind,
      trail: offerTrail(kind, state.host === 'mac'),
      attention: kind === 'linkedin' && linkedinAttention(state).some(item => item.kind === 'linkedin-connect'),
    }),
  )

export type FirstRunState = 'idle' | 'syncing' | 'done'

export interface FirstRunFacts {
  state: ConnectionsState
  syncing: ReadonlySet<string>
  linkedinConnected: boolean
  iMessageLinked: boolean
}

/** How far a row of the Get Started form is. */
export function firstRunState(kind: ConnectionKind, facts: FirstRunFacts): FirstRunState {
  const { connections, assistants } = facts.state
  // Takes any value and tests its truthiness, so a count of 0, a null id and undefined all give
  // `idle`, while a count of 2 gives `done`.
  const doneIf = (isDone: unknown) => (isDone ? 'done' : 'idle')
  switch (kind) {
    case 'gmail':
    case 'outlook': {
      const accounts = connections?.mail.filter(({ provider }) => mailKind(provider) === kind) ?? []
      // One mailbox that is still syncing outranks finished ones: with two accounts and one
      // syncing, the row reads `syncing`.
      return accounts.some(isMailSyncing) ? 'syncing' : doneIf(accounts.length)
    }
    case 'linkedin':
      return facts.syncing.has(kind) ? 'syncing' : doneIf(facts.linkedinConnected)
    case 'mcp':
      return doneIf(assistants?.connections.length)
    case 'imessage':
      return doneIf(facts.iMessageLinked)
    default:
      // A listed app counts as done only with a connection id, since unconnected apps are listed
      // too.
      return doneIf(connections?.apps.find(app => app.kind === kind)?.connectionId)
  }
}
