/*
 * Turns an error from the local database into a full-window message with a button that reloads the
 * page. A newer store that comes with a reset offer goes to the reset panel. Otherwise a lost
 * membership decides the copy first, then a keychain that can't be read, then the kind of error.
 * The keychain's answer arrives after the first render, so the copy can change while the screen is
 * up.
 */
import { AdmissionRequestError } from '@zenqo/local-db/engine/admission/request-admission.ts'
import { isLocalDbWorkerUpdateRequired } from '@zenqo/local-db/engine/opening/engine-owners.ts'
import { isLocalSchemaError } from '@zenqo/local-db/mirror/local-schema-error.ts'
import { isStoreLoadError } from '@zenqo/local-db/window/store-load-error.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useEffect, useState } from 'react'
import { runSignOut } from '../session/ending/sign-out.ts'
import { CoveringAlert } from './covering-alert.tsx'
import { LocalStoreResetPanel } from './local-store-reset-panel.tsx'
import { reloadPage } from './reload-page.ts'

/**
 * The action is only a label: whatever it says, the button reloads the page.
 */
const COPY = {
  olderWindow: {
    headline: 'Keep your existing Zenqo windows open',
    body: 'Keep existing Zenqo windows open until their changes are verified saved. Contact support to finish the update safely, then reload this window.',
    action: 'Reload Zenqo',
  },
  notLoaded: {
    headline: 'Your saved data couldn’t finish loading',
    body: 'Your data is still saved on this device. Reload Zenqo to try again.',
    action: 'Reload Zenqo',
  },
  revoked: {
    headline: 'You no longer have access to this workspace',
    body: 'Its data can’t be opened on this device any more. Reload Zenqo to continue.',
    action: 'Reload Zenqo',
  },
  keychain: {
    headline: 'Zenqo can’t read your keychain',
    body: 'Your sign-in is kept there. Quit Zenqo, start it again, and allow it to use your keychain.',
    action: 'Retry',
  },
  newerStore: {
    headline: 'Update Zenqo to open your workspace',
    body: 'This workspace was opened by a newer version. Your local changes are preserved. Update Zenqo, then reload.',
    action: 'Reload after updating',
  },
  incompleteProgram: {
    headline: 'Zenqo couldn’t finish loading',
    body: 'A required app file did not load correctly. Retry to load Zenqo again.',
    action: 'Retry',
  },
  other: {
    headline: 'Zenqo protected your local changes',
    body: 'Your local data could not be opened safely, so Zenqo left it untouched. Reload after updating Zenqo or contact support if this continues.',
    action: 'Retry',
  },
  signOut: 'Sign out',
}

/** What the database's engine says when its program came incomplete. */
const INCOMPLETE_PROGRAM = /^Invalid FS bundle size: \d+ !== \d+$/

/**
 * Looks at the error's type before its message, so a schema error that reads like an incomplete
 * program keeps the schema copy. For a plain error, "Invalid FS bundle size: 12 !== 34" gives
 * incompleteProgram, and one more character at the end gives other. Whatever is not recognised
 * also ends at other, so there is a text for every error.
 */
function copyFor(error: Error) {
  if (isLocalDbWorkerUpdateRequired(error)) return COPY.olderWindow
  if (isStoreLoadError(error)) return COPY.notLoaded
  if (isLocalSchemaError(error)) return error.code === 'LOCAL_SCHEMA_UPGRADE_REQUIRED' ? COPY.newerStore : COPY.other
  return INCOMPLETE_PROGRAM.test(error.message) ? COPY.incompleteProgram : COPY.other
}

interface LocalDbErrorScreenProps {
  error: Error
  /**
   * Used only by the reset panel, as the name of the store to delete.
   */
  dbName: string
  /** The user's membership has ended, which purges the workspace's rows. */
  isRevoked?: boolean
}

/** Says why the local database can't be used. The store stays, unless its owner gives up one of a newer release. */
export function LocalDbErrorScreen({ error, dbName, isRevoked }: LocalDbErrorScreenProps) {
  // Stands above the early return because React needs the same hooks in the same order on every
  // render.
  const isKeychainClosed = useClosedKeychain(error)
  // Without a reset offer the same error code goes on to the newerStore copy, which only asks for
  // an update. With one, the panel is shown before isRevoked is considered.
  if (isLocalSchemaError(error) && error.code === 'LOCAL_SCHEMA_UPGRADE_REQUIRED' && error.reset) {
    return <LocalStoreResetPanel error={error} offer={error.reset} dbName={dbName} />
  }
  const copy = isKeychainClosed ? COPY.keychain : copyFor(error)
  const { headline, body, action } = isRevoked ? COPY.revoked : copy
  return (
    <CoveringAlert
      headline={headline}
      body={body}
      error={error}
      action={
        <div className="flex gap-2">
          <Button onClick={reloadPage}>{action}</Button>
          {isRevoked && <SignOutButton />}
        </div>
      }
    />
  )
}

/** The server refuses a request without the session's token, which can't be read while macOS or its user refuses the keychain. */
function useClosedKeychain(error: Error): boolean {
  // Starts as false, so the copy for the error itself shows until a read has failed.
  const [isClosed, setClosed] = useState(false)
  useEffect(() => {
    // In an ordinary browser there is no bridge, and the optional chain skips the read together
    // with its catch. With a bridge only a rejection counts: a read that succeeds leaves the copy
    // alone, whatever it returns.
    if (error instanceof AdmissionRequestError) globalThis.zenqoDesktop?.readAuthSession().catch(() => setClosed(true))
  }, [error])
  return isClosed
}

/** For who has lost the workspace, and would come back here with every reload. */
function SignOutButton() {
  const [isRunning, setIsRunning] = useState(false)
  async function signOut() {
    setIsRunning(true)
    // The failure is caught here, so the line below runs either way and the button can be pressed
    // again.
    await runSignOut().catch(error => console.error('[auth] the sign-out failed', error))
    setIsRunning(false)
  }
  return (
    <Button variant="secondary" disabled={isRunning} onClick={() => void signOut()}>
      {COPY.signOut}
    </Button>
  )
}
