import { useState } from 'react'
import { LinkedInStateBody, StepExtension, type StepExtensionProps } from './step-extension.tsx'

export interface LinkedInBrowserStepProps extends Omit<StepExtensionProps, 'onAdvance'> {
  completeBrowser(): Promise<boolean>
  onDone(): void
}

/** Connects LinkedIn without the Mac application: a sign-in through the extension, which then gets its own session. */
export function LinkedInBrowserStep({ completeBrowser, onDone, ...step }: LinkedInBrowserStepProps) {
  const [phase, setPhase] = useState<'signin' | 'recording' | 'sync-failed'>('signin')
  async function finish() {
    setPhase('recording')
    if (await completeBrowser()) onDone()
    else setPhase('sync-failed')
  }
  if (phase === 'signin') return <StepExtension {...step} onAdvance={() => void finish()} />
  return <LinkedInStateBody phase={phase} action={() => void finish()} />
}
