/*
 * Decides where a user goes after signing in and what the Integrations page shows in its first-run
 * form. Apart from the two requests, the rules are pure functions of the fetched sign-in state and
 * the connections snapshot. `firstRunView` brings the mode, the connected accounts and the lock
 * together into the flags that the page reads. A null state leads home, rules out the first-run
 * form and locks nothing.
 */
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import { signInStateSchema, type FirstRunSignInState } from '@zenqo/contracts/settings/sign-in-state.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { integrationsHref } from '../navigation/addresses.ts'
import { succeeded } from './store/succeeded.ts'

// "Get Started" is the Integrations page in the form that a new user sees before the home screen.

const SIGN_IN_STATE_PATH = '/api/sign-in/state'
const CONNECTIONS_SKIP_PATH = '/api/connections/skip'
const SKIP_TIMEOUT_MS = 15_000
const HELD_LINE = 'Your spot is held'

export const FIRST_RUN_QUERY = 'first-run'
export const CONNECTIONS_PATH = integrationsHref()
export const FIRST_RUN_PATH = integrationsHref({ [FIRST_RUN_QUERY]: '1' })

export const FIRST_RUN_COPY = {
  title: 'Get Started',
  recommended: 'Recommended',
  google: { detail: 'Gmail and Calendar.' },
  microsoft: { detail: 'Outlook and Calendar.' },
  linkedin: { detail: 'For syncing network only, private & on-device.' },
  imessage: { detail: 'Text Qiro from your iPhone.' },
  otherSection: 'Other apps',
  skip: 'Skip for now',
  continue: 'Continue',
  afterSkip: 'Connect anytime from Connections in Settings.',
}

export interface Lock {
  locked: boolean
  line: string | null
}
/**
 * One object shared by all open results, so it must not be changed in place.
 */
const OPEN: Lock = { locked: false, line: null }

type State = FirstRunSignInState | null

/** Null after any failure: the rules below then leave the user on the ordinary screens. */
export const fetchSignInState = (signal?: AbortSignal): Promise<State> =>
  callServer(SIGN_IN_STATE_PATH, { signal, headers: { accept: 'application/json' }, schema: signInStateSchema }).catch(
    () => null,
  )

export const skipConnections = (): Promise<boolean> =>
  succeeded(callServer(CONNECTIONS_SKIP_PATH, { method: 'POST', timeoutMs: SKIP_TIMEOUT_MS }))

/**
 * The missing number is checked before "Get Started". Without a live binding but with no number
 * required, the choice falls through to `showGetStarted`.
 */
export function routeAfterSignIn(state: State): 'home' | 'add_number' | 'get_started' {
  if (!state) return 'home'
  if (!state.hasLiveBinding && state.numberRequired) return 'add_number'
  return state.showGetStarted ? 'get_started' : 'home'
}

/**
 * Reads the fetched state alone, without the snapshot. One connected account, an earlier skip or a
 * held invitation is enough to rule the welcome out.
 */
export const macWelcomeDue = (state: FirstRunSignInState): boolean =>
  state.inviteState !== 'held' &&
  state.showGetStarted &&
  state.connectionsSkippedAt === null &&
  !state.mailConnected &&
  !state.linkedinConnected

/**
 * Either condition keeps the form: with `showGetStarted` false and no skip recorded it still
 * appears. Once a skip is recorded, `showGetStarted` alone decides.
 */
const firstRunMode = (state: State, requested: boolean): boolean =>
  requested && state !== null && (state.showGetStarted || state.connectionsSkippedAt === null)

/**
 * A null snapshot counts as nothing connected. LinkedIn needs both allowed access and a limb that
 * is `Live` or `Asleep`, so one that is still `Checking` does not count.
 */
export const connectedInSnapshot = (snapshot: SettingsConnections | null) => ({
  mailConnected: Boolean(snapshot?.mail.length),
  linkedinConnected:
    snapshot?.linkedin.accessAllowed === true &&
    snapshot.linkedin.limbs.some(({ state }) => state === 'Live' || state === 'Asleep'),
})

/** The sign-in state is fetched once, so a connection made on the form shows only in the snapshot. */
export function connectedAccounts(state: State, snapshot: SettingsConnections | null) {
  const listed = connectedInSnapshot(snapshot)
  return {
    mailConnected: listed.mailConnected || state?.mailConnected === true,
    linkedinConnected: listed.linkedinConnected || state?.linkedinConnected === true,
  }
}

/**
 * Only a held invitation locks here; a null state gives the open lock.
 */
const rowLock = (state: State): Lock => (state?.inviteState === 'held' ? { locked: true, line: HELD_LINE } : OPEN)

/**
 * In the first-run form exactly one of Skip and Continue is shown. With mail connected but not
 * LinkedIn, `showContinue` and `continueSkipsTheRest` are both true; with both connected, only
 * `showContinue` is.
 */
export function firstRunView(state: State, requested: boolean, snapshot: SettingsConnections | null) {
  const firstRun = firstRunMode(state, requested)
  const { mailConnected, linkedinConnected } = connectedAccounts(state, snapshot)
  const showContinue = firstRun && (mailConnected || linkedinConnected)
  return {
    firstRun,
    showSkip: firstRun && !showContinue,
    showContinue,
    continueSkipsTheRest: showContinue && !(mailConnected && linkedinConnected),
    lock: rowLock(state),
  }
}
