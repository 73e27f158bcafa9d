/*
 * Turns the current connection state into the rows of connected accounts, each with its status,
 * header line and menu. One builder per source returns an array that is empty when nothing is
 * connected, and `connectedRows` joins them. The builders change nothing themselves: menu items
 * hold callbacks into the controller, and removals first pass through its confirmation step. Row
 * keys tie the parts together, as the same key marks a row as syncing or hidden.
 */
import type { SettingsApp, SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import { prettyPhone } from '../../../sign-in/phone-number/phone-number.ts'
import { appKind, type ConnectionKind } from '../kinds.ts'
import { describeLinkedInImport } from '../linkedin-import.ts'
import { linkedinAttention } from '../store/attention.ts'
import type { ConnectionsState } from '../store/state.ts'
import type { IMessageConnection } from '../use-imessage-connection.ts'
import type { Controller } from './create-controller.ts'
import type { Removal } from './removals.ts'
import { assistantReach, syncedAgo } from './row-lines.ts'

const COPY = {
  stopped: 'Stopped syncing. Sign in again.',
  silent: 'Not syncing yet. Check zenqo is on LinkedIn.',
  whileOpen: 'Syncs while zenqo is open on this Mac',
  unfinished: 'Removal did not finish. Try again.',
  disconnect: 'Disconnect',
  reconnect: 'Reconnect',
  syncAgain: 'Sync again',
  linkedInEffect:
    'LinkedIn stops syncing on all your devices. To turn it back on, connect it again on each one. Synced context remains linked.',
  appEffect: 'Disconnect stops future access. Your saved history stays in zenqo.',
  unlinkEffect: 'Qiro stops texting you. You can link your number again anytime.',
}
const IMESSAGE_MENU = {
  on: 'On. To change what Qiro texts you, tell Qiro.',
  relink: 'Needs a new link. Relink to keep texting Qiro.',
}

export interface MenuItem {
  key: 'sync' | 'reconnect' | 'disconnect' | 'relink' | 'unlink' | 'key' | 'remove'
  label: string
  icon: 'sync' | 'remove' | 'key'
  danger?: boolean
  onSelect(): void
}

export interface ConnectedRowData {
  /**
   * One of `linkedin`, `imessage`, `app:<connectionId>` or `assistant:<consentId>`. The flow's
   * hidden and syncing sets hold the same strings, so a change of format here must be made in
   * `refreshUntilListed` too.
   */
  key: string
  kind: ConnectionKind
  name: string
  state: 'attention' | 'syncing' | 'synced'
  /** The first line of the menu. */
  header: string
  items: MenuItem[]
  /** A wider menu without icons. */
  hasWideMenu?: boolean
}

export interface RowSources {
  state: ConnectionsState
  /** Stands in for LinkedIn's state until the connections have loaded. */
  linkedinFallback: boolean
  /** Other devices can still read LinkedIn, but Qiro can't search it from this one. */
  isLinkedInSignedOutHere: boolean
  iMessage: IMessageConnection
  syncing: ReadonlySet<string>
  /**
   * Milliseconds since the epoch, as `syncedAgo` subtracts a parsed date from it.
   */
  now: number
  controller: Controller
}

/**
 * One limb that has been set up is enough. A `Signed out` limb counts too, which keeps the row in
 * the list so that it can ask for a new sign-in. With no limbs the result is false.
 */
const linkedinConnected = ({ linkedin }: SettingsConnections): boolean =>
  linkedin.accessAllowed && linkedin.limbs.some(({ state }) => state !== 'Not set up')

export const connectedRows = (sources: RowSources): ConnectedRowData[] => [
  ...linkedInRow(sources),
  ...iMessageRow(sources),
  ...(sources.state.connections?.apps ?? []).flatMap(app => appRow(app, sources)),
  ...assistantRows(sources),
]

function rowState(needsAttention: boolean, isSyncing: boolean): ConnectedRowData['state'] {
  // Attention outranks syncing, so a broken connection never shows a spinner.
  if (needsAttention) return 'attention'
  return isSyncing ? 'syncing' : 'synced'
}

const syncItem = (key: MenuItem['key'], label: string, action: () => unknown): MenuItem => ({
  key,
  label,
  icon: 'sync',
  onSelect: () => void action(),
})

const removalItem = (key: MenuItem['key'], label: string, controller: Controller, removal: Removal): MenuItem => ({
  key,
  label,
  icon: 'remove',
  danger: true,
  // Selecting the item only opens the confirmation sheet. The removal's `work` runs once the user
  // confirms there.
  onSelect: () => controller.confirmRemoval(removal),
})

/**
 * Derives the texts from the name: `LinkedIn` gives "Disconnect LinkedIn?" and "LinkedIn
 * disconnected." Callers spread their row into `removal`, so the row and its removal share one
 * key.
 */
const disconnectItem = (controller: Controller, removal: Pick<Removal, 'key' | 'name' | 'message' | 'work'>) =>
  removalItem('disconnect', COPY.disconnect, controller, {
    ...removal,
    title: `Disconnect ${removal.name}?`,
    label: COPY.disconnect,
    done: `${removal.name} disconnected.`,
  })

function linkedInRow({
  state,
  linkedinFallback,
  isLinkedInSignedOutHere,
  syncing,
  now,
  controller,
}: RowSources): ConnectedRowData[] {
  const { connections } = state
  if (!(connections ? linkedinConnected(connections) : linkedinFallback)) return []
  const row = { key: 'linkedin', kind: 'linkedin', name: 'LinkedIn' } as const
  const { linkedIn } = controller
  const disconnect = disconnectItem(controller, { ...row, message: COPY.linkedInEffect, work: linkedIn.disconnect })

  // `linkedin-connect` is left out because it belongs to the offer to add LinkedIn, where
  // `availableRows` shows it.
  if (linkedinAttention(state).some(({ kind }) => kind !== 'linkedin-connect')) {
    // A signed-out limb outranks silence. If the extension is silent and a limb is signed out, the
    // row says that syncing stopped and offers "Reconnect" instead of "Try again".
    const isSilent = state.extensionSilent && !connections?.linkedin.limbs.some(limb => limb.state === 'Signed out')
    const reconnect = syncItem('reconnect', isSilent ? 'Try again' : COPY.reconnect, controller.startLinkedIn)
    return [
      { ...row, state: 'attention', header: isSilent ? COPY.silent : COPY.stopped, items: [reconnect, disconnect] },
    ]
  }
  // This device alone lacks the sign-in, so the row keeps its normal state and only swaps "Sync
  // again" for "Reconnect".
  const sync = isLinkedInSignedOutHere
    ? syncItem('reconnect', COPY.reconnect, controller.startLinkedIn)
    : syncItem('sync', COPY.syncAgain, () => controller.runSync(row.key, linkedIn.syncAgain))
  const words = describeLinkedInImport(connections?.linkedin.sync)
  const header = words?.paused ? words.caption : syncedAgo(connections?.linkedin.lastRefreshedAt, now)
  const isSyncing = syncing.has(row.key)
  // A running sync hides the pause: paused and syncing together give `syncing`, although the
  // header still shows the pause's caption.
  const isPaused = words?.paused === true && !isSyncing
  return [{ ...row, state: rowState(isPaused, isSyncing), header, items: [disconnect, sync] }]
}

function iMessageRow({ iMessage: { link, needsRelink, unlink }, controller }: RowSources): ConnectedRowData[] {
  // The phone number is both the row's name and the starting value for a relink, so a link without
  // one yields no row.
  if (!link?.phone) return []
  const relinkItem = syncItem('relink', 'Relink', () => controller.linkIMessage(link.phone))
  const unlinkItem = removalItem('unlink', 'Unlink', controller, {
    key: 'imessage',
    name: 'iMessage',
    title: 'Unlink iMessage?',
    message: COPY.unlinkEffect,
    label: 'Unlink',
    tone: 'tint',
    done: 'iMessage unlinked.',
    work: unlink,
  })
  // The state is never `syncing` here. The menu can be empty, when no relink is needed and the
  // link can't be removed.
  return [
    {
      key: 'imessage',
      kind: 'imessage',
      name: prettyPhone(link.phone),
      hasWideMenu: true,
      state: rowState(needsRelink, false),
      header: needsRelink ? IMESSAGE_MENU.relink : IMESSAGE_MENU.on,
      items: [...(needsRelink ? [relinkItem] : []), ...(link.canUnlink ? [unlinkItem] : [])],
    },
  ]
}

function appRow(app: SettingsApp, { state, syncing, now, controller }: RowSources): ConnectedRowData[] {
  const { connectionId } = app
  // An entry without a connection id is an app that can be connected but isn't yet, so it gets no
  // row.
  if (!connectionId) return []
  const row = { key: `app:${connectionId}`, kind: appKind(app.kind), name: app.label } as const
  const isWhatsApp = row.kind === 'whatsapp'
  const work = () => controller.disconnectApp(connectionId, isWhatsApp)
  const disconnect = disconnectItem(controller, { ...row, message: COPY.appEffect, work })

  if (app.needsAttention) {
    // WhatsApp has to go through its consent step and pairing again, while other apps sign in
    // again under the same connection id.
    const reconnect = syncItem('reconnect', COPY.reconnect, () =>
      isWhatsApp ? controller.open('whatsapp') : controller.reconnectApp(connectionId, row.name),
    )
    return [{ ...row, state: 'attention', header: COPY.stopped, items: [reconnect, disconnect] }]
  }
  const granolaKey: MenuItem = {
    key: 'key',
    label: 'Instant notes key',
    icon: 'key',
    onSelect: controller.showGranolaKey,
  }
  // Without a second argument, `runSync` just refreshes the store.
  const sync = syncItem('sync', COPY.syncAgain, () => controller.runSync(row.key))
  // Either mark shows the row as syncing: "Sync again" marks `app:<connectionId>`, while a first
  // sync marks the kind, which covers every row of that kind.
  return [
    {
      ...row,
      state: rowState(false, syncing.has(row.key) || syncing.has(row.kind)),
      header: isWhatsApp && state.host === 'mac' ? COPY.whileOpen : syncedAgo(app.dataThrough, now),
      items: [disconnect, ...(row.kind === 'granola' ? [granolaKey] : []), sync],
    },
  ]
}

function assistantRows({ state, controller }: RowSources): ConnectedRowData[] {
  // Until the assistants have loaded, both lists are empty and there are no rows.
  const { connections = [], scopeCatalog = [] } = state.assistants ?? {}
  return connections.map(({ consentId, clientId, assistant: name, scopes, disconnectState }) => {
    const key = `assistant:${consentId}`
    // Only `retryable` asks for attention. `inflight` and `requires_user` appear as syncing, since
    // the removal is still under way.
    const needsAttention = disconnectState === 'retryable'
    const remove = removalItem('remove', `Remove ${name}`, controller, {
      key,
      name,
      title: `Remove ${name}?`,
      message: `${name} will no longer be able to reach zenqo. You can add it again any time.`,
      label: 'Remove',
      done: `${name} removed.`,
      // The server call takes the client id, although the row's key is built from the consent id.
      work: () => controller.removeAssistant(clientId),
    })
    return {
      key,
      kind: 'assistant',
      name,
      state: rowState(needsAttention, disconnectState === 'inflight' || disconnectState === 'requires_user'),
      header: needsAttention ? COPY.unfinished : assistantReach(scopes, scopeCatalog),
      items: [remove],
    }
  })
}
