/*
 * Lays out the connections page from data that the caller has prepared; it holds no state of its
 * own and reports clicks through `onRetry` and `onSelect`. A failed refresh adds a notice above
 * the sections without hiding them, so rows the caller still has stay in view. A lock disables the
 * rows that start a connection and is passed to the connected rows, which then drop their menus.
 */
import type { ReactNode } from 'react'
import { RowBody, SETTINGS_CARD, SETTINGS_HEADING } from '../../pieces/settings-rows.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import type { ConnectedRowData } from '../controller/connected-rows.ts'
import type { AvailableRowData } from '../controller/offers.ts'
import type { Lock } from '../first-run.ts'
import { CONNECTION_NAMES, type ConnectionKind } from '../kinds.ts'
import { ConnectedRow } from './connected-row.tsx'
import { CheckingLine, LockIcon, OFFER_GLYPHS, RefreshError, TRAIL } from './notices.tsx'
import { ROW_BUTTON } from './row-button.ts'

const COPY = { mail: 'Mail accounts', connected: 'Connected', all: 'All connections' }
/**
 * Keyed by an offer's `trail`, as `OFFER_GLYPHS` is, so a new trail needs an entry in both. The
 * kind's name is appended to `label`, hence the colons.
 */
const OFFERS = {
  add: { label: 'Connect', tooltip: 'Connect' },
  phone: { label: 'Connect in the iPhone app:', tooltip: 'Connects in the zenqo iPhone app' },
  mac: { label: 'Connect in the Mac app:', tooltip: 'Connects in the zenqo Mac app' },
}

export interface ConnectionsSettingsViewProps {
  /**
   * When this is empty, its section is left out as well, so no unnamed gap or bare landmark
   * remains.
   */
  mail: ReactNode
  connected: readonly ConnectedRowData[]
  /**
   * One row per kind at most: `key` is the kind itself and doubles as the React key.
   */
  available: readonly AvailableRowData[]
  /**
   * Takes precedence over `connected`: the checking line is shown even if there are rows.
   */
  loading: boolean
  failed: boolean
  lock: Lock
  onRetry(): void
  onSelect(kind: ConnectionKind): void
}

/**
 * With loading over and nothing connected, the connected card goes away entirely, heading
 * included. The card with all connections is rendered regardless.
 */
export function ConnectionsSettingsView(props: ConnectionsSettingsViewProps) {
  const { mail, connected, available, loading, failed, lock, onRetry, onSelect } = props
  return (
    <div className="flex flex-col gap-8">
      {failed && <RefreshError onRetry={onRetry} />}
      {lock.locked && (
        <p role="status" className="type-secondary flex items-center gap-2 px-1 text-ink-2">
          <LockIcon />
          {lock.line}
        </p>
      )}
      {mail && <section aria-label={COPY.mail}>{mail}</section>}
      {(loading || connected.length > 0) && (
        <CardSection title={COPY.connected}>
          {loading ? (
            <CheckingLine />
          ) : (
            <ul>
              {connected.map((row, index) => (
                <ConnectedRow key={row.key} row={row} index={index} locked={lock.locked} />
              ))}
            </ul>
          )}
        </CardSection>
      )}
      <CardSection title={COPY.all}>
        {available.map(({ key, trail, attention }, index) => (
          <button
            key={key}
            type="button"
            aria-label={`${OFFERS[trail].label} ${CONNECTION_NAMES[key]}`}
            disabled={lock.locked}
            onClick={() => onSelect(key)}
            className={ROW_BUTTON}
          >
            <ConnectionTile kind={key} attention={attention} />
            <RowBody index={index}>
              <span className="type-row-dense flex-1">{CONNECTION_NAMES[key]}</span>
              <span title={OFFERS[trail].tooltip} className={TRAIL}>
                {lock.locked ? <LockIcon /> : OFFER_GLYPHS[trail]}
              </span>
            </RowBody>
          </button>
        ))}
      </CardSection>
    </div>
  )
}

/**
 * The title is both the visible heading and the section's accessible name, so sections on one page
 * need different titles.
 */
export const CardSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h3 className={SETTINGS_HEADING}>{title}</h3>
    <div className={SETTINGS_CARD}>{children}</div>
  </section>
)
