import { CHAT_TURN_STOP_REASONS } from '@zenqo/contracts/chat/stop-reasons.ts'
import { HttpError } from '../../../../http/responses.ts'
import { type Scene, scene } from './scene.ts'

export const stopScenes: Scene[] = [
  scene('endless', async turn => {
    for (let round = 1; ; round++) await turn.say(`This answer goes on until you stop it (${round}). `, 100)
  }),
  scene('cut', async turn => {
    await turn.say('The connection breaks in the middle of this answer,')
    turn.cutStream()
    await turn.say(' but the server finishes it, and the chat finds it there.', 150)
  }),
  {
    ...scene('refusal', async () => {}),
    isReady() {
      throw new HttpError(403, {
        code: 'AUTH_FORBIDDEN',
        userMessage: 'The server refused this question in its own words.',
      })
    },
  },
  ...CHAT_TURN_STOP_REASONS.map(reason =>
    scene(`stop ${reason.replaceAll('_', ' ')}`, async turn => turn.stop(reason)),
  ),
]
