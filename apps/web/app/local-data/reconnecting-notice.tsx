import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { FloatingNotice } from './floating-notice.tsx'

/** A computer that wakes up has a new lease sooner than this. */
const QUIET_MS = 1500
const COPY = {
  online: 'Reconnecting…',
  offline: 'You’re offline.',
  kept: 'Your data is safe, and shows again once Zenqo is connected.',
}

/** Nothing is read without a lease from the server. This says why the screens are covered meanwhile. */
export const ReconnectingNotice = () => useLocalDb().status === 'reconnecting' && <NoticeAfterAWhile />

function NoticeAfterAWhile() {
  const [isLate, setIsLate] = useState(false)
  const online = useOnline()
  useEffect(() => after(QUIET_MS, () => setIsLate(true)), [])
  return (
    <FloatingNotice isShown={isLate}>
      <p>
        <span className="font-medium text-ink-1">{online ? COPY.online : COPY.offline}</span> {COPY.kept}
      </p>
    </FloatingNotice>
  )
}
