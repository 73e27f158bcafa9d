/*
 * Explains what a reset would cost, collects consent where changes could be lost, then deletes the
 * store and reloads the page. The unsent count decides both the wording and whether there is a
 * checkbox. The phase goes from idle to running, perhaps to blocked, and ends in a reload or in
 * failed, from where the user can try again.
 */
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import type { ResetOffer } from '@zenqo/local-db/mirror/local-schema-error.ts'
import { dropLocalDb } from '@zenqo/local-db/window/stored/delete-store.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Checkbox } from '@zenqo/ui/forms/checkbox.tsx'
import { Label } from '@zenqo/ui/forms/label.tsx'
import { useId, useState } from 'react'
import { CoveringAlert } from './covering-alert.tsx'
import { reloadPage } from './reload-page.ts'

const COPY = {
  headline: 'This device has data from a newer Zenqo',
  offline: 'Connect to the internet to reset.',
  blocked: 'Close your other Zenqo tabs and windows. This page continues by itself.',
  failed: 'Zenqo could not reset this device. Close other Zenqo tabs and windows, then try again.',
  running: 'Resetting',
  reset: 'Reset and reload',
}

/** What becomes of the user's data, and what they have to agree to. */
export function resetExplanation(unsentCount: number | null): { body: string; discard: string | null } {
  const rebuilt = 'Everything else is rebuilt from your account.'
  // An unknown count is not taken for zero: the label makes the user agree as if there were
  // changes.
  if (unsentCount === null) {
    return {
      body: `Zenqo could not check this device for unsent changes. Reset discards any that exist. ${rebuilt}`,
      discard: 'Discard unsent changes',
    }
  }
  // A null discard tells the panel that there is nothing to agree to, so it shows no checkbox.
  if (unsentCount === 0) {
    return { body: 'Reset rebuilds this device from your account. Nothing you saved is lost.', discard: null }
  }
  if (unsentCount === 1) {
    return {
      body: `1 change made on this device was never sent to Zenqo. Reset discards it. ${rebuilt}`,
      discard: 'Discard 1 unsent change',
    }
  }
  return {
    body: `${unsentCount} changes made on this device were never sent to Zenqo. Reset discards them. ${rebuilt}`,
    discard: `Discard ${unsentCount} unsent changes`,
  }
}

export interface LocalStoreResetPanelProps {
  error: Error
  offer: ResetOffer
  dbName: string
}

/** Lets the owner of a store that a newer release wrote begin with an empty one. */
export function LocalStoreResetPanel({ error, offer, dbName }: LocalStoreResetPanelProps) {
  const { unsentCount, storeMirrorVersion } = offer
  const { body, discard } = resetExplanation(unsentCount)
  const online = useOnline()
  const [phase, setPhase] = useState<'idle' | 'running' | 'blocked' | 'failed'>('idle')
  // The initial value comes from the first render only. After that just the checkbox changes it,
  // so consent survives a failed try.
  const [agrees, setAgrees] = useState(discard === null)
  const checkbox = useId()
  // Blocked counts as running because the deletion is still awaited, so neither the button nor the
  // checkbox can be used meanwhile.
  const isRunning = phase === 'running' || phase === 'blocked'

  async function reset() {
    // Also takes away the notice of an earlier failed try.
    setPhase('running')
    // The callback reports a blocked deletion while the promise is still pending, and the outcome
    // comes later.
    const outcome = await dropLocalDb(dbName, () => setPhase('blocked'))
    // Written for every outcome that is returned, and before the reload, which ends this page's
    // script.
    createLogger().warn('local-db.reset', { storeMirrorVersion, unsentCount, outcome })
    // The phase is left alone after a deletion, so the button stays disabled until the page is
    // gone.
    if (outcome === 'deleted') reloadPage()
    else setPhase('failed')
  }

  return (
    <CoveringAlert
      headline={COPY.headline}
      body={body}
      error={error}
      action={
        <Button disabled={!online || isRunning || !agrees} onClick={reset}>
          {isRunning ? COPY.running : COPY.reset}
        </Button>
      }
    >
      {discard !== null && (
        <div className="flex items-center gap-2">
          <Checkbox
            id={checkbox}
            checked={agrees}
            onCheckedChange={setAgrees}
            disabled={isRunning}
            className="border-ink-4"
          />
          <Label htmlFor={checkbox}>{discard}</Label>
        </div>
      )}
      {!online && <Notice>{COPY.offline}</Notice>}
      {phase === 'blocked' && <Notice>{COPY.blocked}</Notice>}
      {phase === 'failed' && <Notice>{COPY.failed}</Notice>}
    </CoveringAlert>
  )
}

/**
 * May stand below the panel that uses it, since the panel renders only after the whole module has
 * been evaluated.
 */
const Notice = ({ children }: { children: string }) => <p className="type-secondary text-ink-3">{children}</p>
