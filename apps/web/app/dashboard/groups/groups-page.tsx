/*
 * Mounts the groups shell once a scope key exists and remounts it when that key changes.
 */
import { useScopeGuard } from './data/use-scope-guard.ts'
import { GroupsShell } from './hub/groups-shell.tsx'

export default function GroupsPage() {
  const { scopeKey, isCurrent } = useScopeGuard()
  return scopeKey && <GroupsShell key={scopeKey} isCurrent={isCurrent} />
}
