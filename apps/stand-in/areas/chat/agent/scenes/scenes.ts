import { type Rule, wordsOf } from '../play.ts'
import type { LiveTurn } from '../turn.ts'
import { bullets } from '../wording.ts'
import { approveScenes } from './approve.ts'
import { askScenes } from './ask.ts'
import { draftScenes } from './drafts.ts'
import { errorScenes } from './errors.ts'
import { fileScenes } from './files.ts'
import { jobScenes } from './job.ts'
import { laterScenes } from './later.ts'
import { linkedInScenes } from './linkedin.ts'
import { openScenes } from './open.ts'
import { peopleScenes } from './people.ts'
import { proseScenes } from './prose.ts'
import { receiptScenes } from './receipts.ts'
import { MissingRowsError, type Scene } from './scene.ts'
import { sendScenes } from './send.ts'
import { slotScenes } from './slots.ts'
import { stopScenes } from './stop.ts'

/** One list for each file. A new file of scenes needs a line here and nothing else. */
export const SCENES: readonly Scene[][] = [
  proseScenes,
  peopleScenes,
  fileScenes,
  receiptScenes,
  draftScenes,
  sendScenes,
  approveScenes,
  slotScenes,
  jobScenes,
  openScenes,
  errorScenes,
  askScenes,
  laterScenes,
  stopScenes,
  linkedInScenes,
]

export const showScene: Rule<LiveTurn> = ({ text }) => {
  const words = wordsOf(text).toLowerCase()
  if (words === 'show') return { plan: 'List the scenes', answer: listScenes }
  const scene = SCENES.flat().find(({ name }) => words === `show ${name}`)
  if (!scene) return null
  return {
    ...scene,
    plan: `Play the scene “${scene.name}”`,
    answer: turn =>
      scene.answer(turn).catch(error => {
        if (!(error instanceof MissingRowsError)) throw error
        return turn.say('This scene needs contacts, mail, events, tasks or groups that you don’t have.')
      }),
  }
}

const listScenes = (turn: LiveTurn) =>
  turn.say(
    `Say “show” and one of these names. Scenes invent facts, and what they change is really changed.\n\n${bullets(
      SCENES.map(scenes => scenes.map(({ name }) => `\`${name}\``).join(', ')),
    )}`,
    0,
  )
