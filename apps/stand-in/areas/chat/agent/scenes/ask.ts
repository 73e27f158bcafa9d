/*
 * Raises sample asks in the turn's conversation and then says so: one scene raises them all, and
 * each name also has a scene of its own.
 */
import { raiseSampleAsk, SAMPLE_ASK_NAMES, type SampleAskName } from '../../../asks/sample-asks.ts'
import type { LiveTurn } from '../turn.ts'
import { scene } from './scene.ts'

const raising = (names: readonly SampleAskName[], text: string) => async (turn: LiveTurn) => {
  // Each ask is awaited before the next, so the last name in the list is the newest.
  for (const name of names) turn.raiseAsk((await raiseSampleAsk(turn.server, name, turn.conversationId)).id)
  await turn.say(text)
}

export const askScenes = [
  scene('ask', raising(SAMPLE_ASK_NAMES, 'I raised one ask of every kind. They show one at a time, the newest first.')),
  ...SAMPLE_ASK_NAMES.map(name => scene(`ask ${name}`, raising([name], 'I raised the ask.'))),
]
