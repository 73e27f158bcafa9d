/*
 * Runs a full-page loader for two seconds after a click.
 */
import { useState } from 'react'
import { Button } from '../../../src/buttons/button.tsx'
import { FullPageLoader } from '../../../src/loading/full-page-loader.tsx'

export function TwoSeconds() {
  const [load, setLoad] = useState({ number: 0, active: false })
  const start = () => {
    // The new number changes the loader's key, so React mounts a fresh one for each start.
    setLoad({ number: load.number + 1, active: true })
    // Spreading the current state keeps the number, so the same loader sees active turn false
    // instead of being replaced.
    setTimeout(() => setLoad(current => ({ ...current, active: false })), 2000)
  }
  return (
    <>
      <Button variant="secondary" onClick={start}>
        Load for two seconds
      </Button>
      <FullPageLoader key={load.number} active={load.active}>
        <p className="type-secondary text-ink-3">Opening your network</p>
      </FullPageLoader>
    </>
  )
}
