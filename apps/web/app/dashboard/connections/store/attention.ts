import type { AttentionProvider, DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { SweepRefusalKind } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import type { SettingsApp, SettingsLinkedIn, SettingsMail } from '@zenqo/contracts/settings/connections.ts'
import { toStorableText } from '@zenqo/contracts/storable-text.ts'
import { appKind, mailKind } from '../kinds.ts'
import type { ConnectionsHost, ConnectionsState } from './state.ts'

const NO_SOURCE = new Set(['Signed out', 'Not set up'])
/** The host refuses the whole record beyond these. */
const MAX_ISSUES = 100
const MAX_LABEL_LENGTH = 240

/** A connection that needs the user. */
type ConnectionsAttentionItem = { key: string } & (
  | { kind: 'mail'; mail: SettingsMail }
  | { kind: 'app'; app: SettingsApp }
  | { kind: 'linkedin' | 'linkedin-connect'; host: ConnectionsHost }
  | { kind: 'linkedin-capture'; failure: SweepRefusalKind }
  | { kind: 'assistant'; consentId: string; assistant: string }
)

export function connectionsAttention(state: ConnectionsState): ConnectionsAttentionItem[] {
  const { mail = [], apps = [] } = state.connections ?? {}
  return [
    ...mail.filter(isMailBroken).map(mail => ({ kind: 'mail' as const, key: mail.connectionId, mail })),
    ...apps
      .filter(app => app.needsAttention)
      .map(app => ({ kind: 'app' as const, key: app.connectionId ?? app.kind, app })),
    ...linkedinAttention(state),
    ...(state.assistants?.connections ?? [])
      .filter(({ disconnectState }) => disconnectState === 'retryable')
      .map(({ consentId, assistant }) => ({ kind: 'assistant' as const, key: consentId, consentId, assistant })),
  ]
}

export function linkedinAttention(state: ConnectionsState): ConnectionsAttentionItem[] {
  const { host, captureFailure, extensionSilent } = state
  if (!host) return []
  const linkedin = state.connections?.linkedin.accessAllowed ? state.connections.linkedin : null
  const isSignedOut = linkedin?.limbs.some(limb => limb.state === 'Signed out')
  if (isSignedOut || (linkedin && extensionSilent && host === 'chrome')) {
    return [{ kind: 'linkedin', key: 'linkedin', host }]
  }
  if (captureFailure && host === 'mac') {
    return [{ kind: 'linkedin-capture', key: 'linkedin-capture', failure: captureFailure }]
  }
  const wasRead = linkedin !== null && (linkedin.peopleRead > 0 || linkedin.lastRefreshedAt !== null)
  const hasLostSources = wasRead && linkedin.limbs.every(limb => NO_SOURCE.has(limb.state))
  return hasLostSources ? [{ kind: 'linkedin-connect', key: 'linkedin', host }] : []
}

/** Whether to show the dot. Trouble with LinkedIn on one device doesn't count while another still reads it. */
export function connectionsNeedAttention(
  items: readonly ConnectionsAttentionItem[],
  linkedin: SettingsLinkedIn | undefined,
): boolean {
  if (linkedin?.sync?.state === 'paused') return true
  return items.some(({ kind }) => kind === 'mail' || kind === 'app' || kind === 'assistant' || !linkedin?.liveCount)
}

/** The summary that the tray shows. */
export function desktopConnectionsAttention(state: ConnectionsState, userId: string): DesktopAttention {
  const { mail = [], apps = [], linkedin } = state.connections ?? {}
  const times = [linkedin?.lastRefreshedAt, ...mail.map(row => row.lastSyncedAt), ...apps.map(app => app.dataThrough)]
    .map(time => Date.parse(time ?? ''))
    .filter(Number.isFinite)
  return {
    userId,
    ready: state.connections !== null && state.assistants !== null && !state.connectionsFailed,
    syncing: mail.some(isMailSyncing) || apps.some(({ status }) => /syncing|connecting/i.test(status)),
    lastSyncedAt: times.length > 0 ? new Date(Math.max(...times)).toISOString() : null,
    issues: connectionsAttention(state).slice(0, MAX_ISSUES).map(toIssue),
  }
}

export const isMailBroken = ({ status }: SettingsMail) => status === 'Needs attention'
export const isMailSyncing = ({ phase }: SettingsMail) => phase === 'starting' || phase === 'syncing'

function toIssue(item: ConnectionsAttentionItem): DesktopAttention['issues'][number] {
  const issue = (key: string, provider: AttentionProvider, label: string) => ({
    key,
    provider,
    label: toStorableText(label, MAX_LABEL_LENGTH),
  })
  switch (item.kind) {
    case 'mail':
      return issue(`mail:${item.key}`, mailKind(item.mail.provider), `${item.mail.email}: sign in again…`)
    case 'app': {
      const { kind, label } = item.app
      return issue(`app:${item.key}`, appKind(kind), `${label}: ${kind === 'whatsapp' ? 'link' : 'sign in'} again…`)
    }
    case 'assistant':
      return issue(`assistant:${item.key}`, 'mcp', `${item.assistant}: finish removing…`)
    case 'linkedin-connect':
      return issue('linkedin', 'linkedin', 'LinkedIn: connect…')
    default:
      return issue('linkedin', 'linkedin', 'LinkedIn: sign in again…')
  }
}
