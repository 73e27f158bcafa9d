import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { useDashboardScope } from '../dashboard-scope.ts'
import type { AcquisitionDescriptor } from '../live-read/acquisition-descriptors.ts'
import { useMirrorQuery } from '../live-read/use-mirror-query.ts'

/** Reads rows that hang on one id, for the dashboard's user and workspace. Without an id it reads nothing. */
export function useScopedQuery(
  sql: string,
  id: string | null,
  acquisitions: readonly AcquisitionDescriptor[],
  ...more: unknown[]
) {
  const scope = useDashboardScope()
  return useMirrorQuery<Row>({
    sql,
    params: [scope?.userId ?? null, scope?.workspaceId ?? null, id, ...more],
    acquisitions,
    enabled: scope !== null && id !== null,
  })
}
