/*
 * Checks the route after sign-in, the Mac welcome and the buttons of the first-run form. Each row
 * changes a few fields of one valid newcomer, and the second table also varies the LinkedIn
 * records in the snapshot.
 */
import { signInStateSchema } from '@zenqo/contracts/settings/sign-in-state.ts'
import { expect, test } from 'vitest'
import { firstRunView, macWelcomeDue, routeAfterSignIn } from './first-run.ts'
import { sampleConnections, sources } from './testing/records.ts'

/**
 * The schema has to supply `numberRequired`: it is not among these fields, yet `routeAfterSignIn`
 * reads it.
 */
const newcomer = (changes: object = {}) =>
  signInStateSchema.parse({
    hasLiveBinding: true,
    inviteState: 'in',
    connectionsSkippedAt: null,
    mailConnected: false,
    linkedinConnected: false,
    showGetStarted: true,
    ...changes,
  })

// Route and welcome are compared as a pair because they can differ: a held invitation still leads
// to `get_started`, but without a welcome.
test.each([
  [{}, 'get_started', true],
  [{ hasLiveBinding: false }, 'add_number', true],
  [{ hasLiveBinding: false, numberStep: 'optional' }, 'get_started', true],
  [{ inviteState: 'held' }, 'get_started', false],
  [{ showGetStarted: false }, 'home', false],
])('%o leads to %s', (changes, route, isWelcomeDue) => {
  expect([routeAfterSignIn(newcomer(changes)), macWelcomeDue(newcomer(changes))]).toEqual([route, isWelcomeDue])
})

// `toMatchObject` compares only the keys that a row lists, so the other flags stay unchecked
// there.
test.each([
  [{}, sources('Checking'), { showSkip: true, showContinue: false }],
  [{}, sources('Asleep'), { showSkip: false, showContinue: true, continueSkipsTheRest: true }],
  [{ mailConnected: true }, sources('Live'), { showContinue: true, continueSkipsTheRest: false }],
  [{ showGetStarted: false }, sources(), { firstRun: true }],
  [{ showGetStarted: false, connectionsSkippedAt: 'then' }, sources('Live'), { firstRun: false, showContinue: false }],
])("the form's buttons follow both the server's state and the page's snapshot (%#)", (changes, linkedin, view) => {
  expect(firstRunView(newcomer(changes), true, sampleConnections(linkedin))).toMatchObject(view)
})
