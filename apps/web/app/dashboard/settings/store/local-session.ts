import { leaveForSignIn } from '../../../session/ending/leave-for-sign-in.ts'
import { prepareBrowserSessionDeparture } from '../../../session/ending/prepare-departure.ts'
import { whileLeaving } from '../../../session/ending/sign-out.ts'
import { tearDownLocalSession, type Teardown } from '../../../session/ending/tear-down-session.ts'
import { fetchDesktopContext } from '../../../session/fetch-desktop-context.ts'
import { readCurrentSessionIdentity } from '../../../session/identity/current-session.ts'
import { untilAnswered } from './until-answered.ts'

/** This computer's side of the session, for the stores that end it. */
export const localSession = {
  readIdentity: readCurrentSessionIdentity,
  /** Whether the server has ended it. False also when the server can't be asked. */
  hasEnded: async () =>
    (await untilAnswered(async () => {
      const { kind } = await fetchDesktopContext(new AbortController().signal)
      return kind === 'unavailable' ? null : kind
    })) === 'rejected',
  prepareDeparture: prepareBrowserSessionDeparture,
  whileLeaving,
  tearDown: tearDownLocalSession,
  /** Loads the sign-in, which tells the user when the local database stayed. */
  leave: (cleanup: Exclude<Teardown, 'superseded'>) =>
    leaveForSignIn(new URLSearchParams(cleanup === 'deleted' ? {} : { local_cleanup: cleanup })),
}
export type LocalSession = typeof localSession
