import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { Qualifier } from '@zenqo/ui/buttons/qualifier.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DropdownMenuItem, DropdownMenuSeparator } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useState } from 'react'
import { menuRow } from './menu-link.tsx'
import { describeDesktopUpdate, learn, NOTHING_KNOWN } from './update-entry.ts'

const RetryGlyph = SEMANTIC_ICONS['action.retry']
const LABEL = 'Check for updates'
const TONES: Readonly<Record<string, 'solid' | 'danger'>> = { Update: 'solid', Failed: 'danger' }

/** Where the host's updater stands. A page without a host has none. */
export const DesktopUpdateStatus = () => globalThis.zenqoDesktop && <UpdateStatus host={globalThis.zenqoDesktop} />

function UpdateStatus({
  host,
}: {
  host: Pick<ZenqoDesktop, 'onUpdateStatus' | 'getUpdateStatus' | 'checkForUpdates'>
}) {
  const [known, setKnown] = useState(NOTHING_KNOWN)
  const { label, disabled, isBusy } = describeDesktopUpdate(known)

  useEffect(() => {
    const fail = () => setKnown(known => (known.status ? known : { ...known, bridgeError: true }))
    const stop = host.onUpdateStatus(status => setKnown(known => learn(known, status)))
    // A status that the host pushed meanwhile is newer than this response.
    host
      .getUpdateStatus()
      .then(status => (status ? setKnown(known => (known.status ? known : learn(known, status))) : fail()), fail)
    return stop
  }, [host])

  async function check() {
    setKnown(known => ({ ...known, bridgeError: false, isAsking: true }))
    const isAsked = await host.checkForUpdates().catch(() => false)
    // The status of a check that began has arrived by now. With an update ready, or in a development build, none begins.
    setKnown(known => ({ ...known, bridgeError: !isAsked, isAsking: false }))
  }

  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuItem
        closeOnClick={false}
        disabled={disabled}
        aria-busy={isBusy}
        onSelect={() => void check()}
        className={cn(menuRow, 'data-disabled:text-ink-3 data-disabled:opacity-100')}
      >
        <RetryGlyph size={16} />
        <span className="flex-1">{LABEL}</span>
        {label && <Qualifier tone={TONES[label] ?? 'quiet'}>{label}</Qualifier>}
      </DropdownMenuItem>
    </>
  )
}
