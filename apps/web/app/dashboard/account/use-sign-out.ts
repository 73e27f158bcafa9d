import { useState } from 'react'
import { toast } from 'sonner'
import { REFUSED_ELSEWHERE } from '../../session/ending/prepare-departure.ts'
import { runSignOut } from '../../session/ending/sign-out.ts'
import { leaveUnlessEditing } from './discard-question.tsx'

const REFUSED = "Couldn't sign you out. You're still signed in. Try again."

/** Signs the user out, once at a time. When that is done, the window goes to the sign-in by itself. */
export function useSignOut(resetCompose: () => void) {
  const [isRunning, setRunning] = useState(false)
  async function run() {
    if (isRunning) return
    setRunning(true)
    const outcome = await leaveUnlessEditing(runSignOut).catch(() => 'refused')
    if (outcome === 'signed-out') return resetCompose()
    setRunning(false)
    if (outcome === 'refused') toast.error(REFUSED)
    if (outcome === 'refused-elsewhere') toast.error(REFUSED_ELSEWHERE)
  }
  return { isRunning, run: () => void run() }
}
