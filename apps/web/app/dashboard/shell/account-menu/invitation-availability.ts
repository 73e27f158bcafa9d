import { MEMBER_INVITATION_SLOTS } from '@zenqo/contracts/member-invitations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useMirrorQuery } from '@zenqo/hooks/live-read/use-mirror-query.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { acquisitionKey } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { acquisitionCoverageFromRows, type SavedPage } from '@zenqo/local-db/replication/slices/coverage.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { useAppStartup } from '../../../window/startup-session.tsx'

const TABLE = 'member_invite_occupancy'
const OCCUPIED = { kind: 'current' } as const
const KNOWN_STATES = ['sending', 'uncertain', 'sent', 'joined']

/** A third taken slot shows that something is wrong; more need not be read. */
const INVITATION_AVAILABILITY_SQL = `
  SELECT
    ARRAY(SELECT jsonb_build_object('slot', slot, 'state', state) FROM ${TABLE}
      WHERE owner_id = $1 AND state <> 'revoked' LIMIT 3) AS taken,
    ARRAY(SELECT jsonb_build_object('acquisition', acquisition, 'value', value, 'fresh', fresh) FROM _sync_coverage
      WHERE table_name = $2 AND acquisition = $3) AS coverage`

export interface InvitationRow {
  taken: readonly { slot: number; state: string }[]
  coverage: readonly SavedPage[]
}

/** How many invitations the user has left; null unless the mirror surely has them all. */
export function invitationAvailability(row: InvitationRow | undefined): number | null {
  if (!row) return null
  const coverage = acquisitionCoverageFromRows(TABLE, OCCUPIED, row.coverage)
  if (coverage.kind !== 'complete' || !coverage.fresh) return null
  const slots = new Set(row.taken.map(({ slot }) => slot))
  const isPlausible = row.taken.every(
    ({ slot, state }) => slot >= 1 && slot <= MEMBER_INVITATION_SLOTS && KNOWN_STATES.includes(state),
  )
  return isPlausible && slots.size === row.taken.length ? MEMBER_INVITATION_SLOTS - slots.size : null
}

export function useInvitationAvailability(): number | null {
  const scope = useDashboardScope()
  const startup = useAppStartup()
  const isReady = scope !== null && startup?.ready !== false
  const { data, error } = useMirrorQuery<InvitationRow>({
    sql: INVITATION_AVAILABILITY_SQL,
    params: [scope?.userId ?? null, tableKey(scope?.workspaceId ?? '', TABLE), acquisitionKey(TABLE, OCCUPIED)],
    enabled: isReady,
  })
  const remaining = invitationAvailability(data[0])
  useQueryAcquisitions(remaining === null ? [{ table: TABLE, acquisition: OCCUPIED }] : [], isReady)
  return isReady && !error ? remaining : null
}
