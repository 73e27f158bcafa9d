import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useState, useSyncExternalStore } from 'react'
import { useExtensionState } from '../../../extension/extension-state.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import { useConnectionsStore } from '../connections-store.tsx'
import { pillClass, StatusBody } from '../consent-layout.tsx'
import { createExtensionSignIn, type SignInPhase } from './extension-sign-in.ts'

const TRY_AGAIN = 'Try again'
const COPY: Record<SignInPhase | 'sync-failed', { title: string; body: string; button?: string }> = {
  awaiting: {
    title: 'Waiting for LinkedIn',
    body: 'Sign in in the LinkedIn window. zenqo notices on its own.',
    button: 'Open LinkedIn again',
  },
  closed: {
    title: 'The LinkedIn window closed',
    body: 'Nothing was connected. Open it again to finish signing in.',
    button: 'Open LinkedIn',
  },
  recording: { title: 'Connecting to LinkedIn…', body: 'Signed in. The LinkedIn window closed on its own.' },
  missing: {
    title: 'Add zenqo to Chrome',
    body: 'The extension connects LinkedIn in this browser. Your sign-in stays in it.',
    button: 'Add to Chrome',
  },
  installing: { title: 'Finish in the Chrome Web Store', body: 'Add the extension, then come back to this tab.' },
  silent: {
    title: 'LinkedIn isn’t syncing yet',
    body: 'zenqo is installed. Open LinkedIn and check you can see it there, then reload this page.',
    button: TRY_AGAIN,
  },
  unavailable: {
    title: 'Connection temporarily unavailable',
    body: 'We could not check your LinkedIn session. Check your connection, then try again.',
    button: TRY_AGAIN,
  },
  refused: {
    title: 'We didn’t see a sign-in',
    body: 'Nothing was connected. Open LinkedIn to finish signing in.',
    button: 'Open LinkedIn',
  },
  'record-failed': {
    title: 'Signed in, not saved yet',
    body: 'Your LinkedIn session is there, but we couldn’t save the connection. Try again.',
    button: TRY_AGAIN,
  },
  'sync-failed': {
    title: 'LinkedIn isn’t syncing yet',
    body: 'Your sign-in is saved, but sync could not start. Try again.',
    button: TRY_AGAIN,
  },
}

export function LinkedInStateBody({ phase, action }: { phase: keyof typeof COPY; action(): void }) {
  const { title, body, button } = COPY[phase]
  return (
    <StatusBody glyph={<ConnectionTile kind="linkedin" size="consent" />} title={title} description={body}>
      {button && (
        <button type="button" className={pillClass} onClick={action}>
          {button}
        </button>
      )}
    </StatusBody>
  )
}

export interface StepExtensionProps {
  scope: AccountScope
  /** Opens on the advice for a silent extension instead of starting a sign-in. */
  initialSilent: boolean
  /** Called once the connection is recorded. */
  onAdvance(): void
}

export function StepExtension({ scope, initialSilent, onAdvance }: StepExtensionProps) {
  const { store } = useConnectionsStore()
  const { present } = useExtensionState()
  const [signIn] = useState(() =>
    createExtensionSignIn({
      scope,
      time: systemTime,
      onSilent: () => store?.setExtensionSilent(true),
      onRecorded: onAdvance,
    }),
  )
  useLifetimeEffect(() => signIn.run(initialSilent), [present])
  const phase = useSyncExternalStore(signIn.subscribe, signIn.getPhase)
  return <LinkedInStateBody phase={phase} action={phase === 'missing' ? signIn.install : signIn.start} />
}
