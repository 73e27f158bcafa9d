import { useEffect } from 'react'
import { toast } from 'sonner'
import { type ComposeSession, endCompose } from '../compose-sessions.ts'
import { stopTypeAhead } from '../type-ahead.ts'

/** Ends a session that has no window yet, when it is asked to close or its values can't be read. */
export function useUnresolvedSession({ id, phase }: ComposeSession, isResolved: boolean, failure: string | null) {
  useEffect(() => {
    if (isResolved || (phase !== 'closing' && !failure)) return
    if (phase !== 'closing') {
      stopTypeAhead()
      toast.error(failure, { id })
    }
    endCompose(id)
  }, [id, phase, isResolved, failure])
}
