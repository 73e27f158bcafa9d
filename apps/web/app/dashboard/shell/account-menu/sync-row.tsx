import { systemTime } from '@zenqo/contracts/time.ts'
import { DropdownMenuSeparator } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect } from 'react'
import { integrationsHref } from '../../navigation/addresses.ts'
import { useConnectionsStore } from '../../connections/connections-store.tsx'
import { describeLinkedInImport } from '../../connections/linkedin-import.ts'
import { MenuLink } from './menu-link.tsx'

const TITLE = 'Syncing your network'
const SYNC_REFRESH_MS = 5000
/** The import's progress, while there is one. The numbers move as long as the row is seen. */
export function AccountSyncRow() {
  const { store, state } = useConnectionsStore()
  const words = describeLinkedInImport(state.connections?.linkedin.sync)
  const refresh = words && store?.refreshConnections
  useEffect(() => (refresh ? systemTime.every(SYNC_REFRESH_MS, () => void refresh()).cancel : undefined), [refresh])
  if (!words) return null
  const { caption, paused } = words
  return (
    <>
      <MenuLink href={integrationsHref()} data-sync-row={paused ? 'paused' : 'running'}>
        <span
          aria-hidden="true"
          className={cn('mx-1 size-[7px] shrink-0 rounded-pill', paused ? 'border border-ink-4' : 'zenqo-lit-dot')}
        />
        <span className="min-w-0 flex-1">
          <span className={cn('block truncate', paused ? 'text-ink-1' : 'zenqo-lit-sweep')}>{TITLE}</span>
          <span className="mt-0.5 block text-[10px] tracking-[0.06em] text-ink-4 uppercase tabular-nums">
            {caption}
          </span>
        </span>
      </MenuLink>
      <DropdownMenuSeparator />
    </>
  )
}
