import { firstFit, type Play, type Rule } from './play.ts'
import { note, remind } from './rules/capture.ts'
import { fallback } from './rules/fallback.ts'
import { addToGroup, fillGroup } from './rules/groups.ts'
import { open } from './rules/open.ts'
import { READING_RULES } from './rules/reading.ts'
import { book, findTime } from './rules/scheduling.ts'
import { reply, writeTo } from './rules/writing.ts'
import { searchLinkedIn } from './scenes/linkedin.ts'
import { showScene } from './scenes/scenes.ts'
import type { Asking, LiveTurn } from './turn.ts'

/** The scripted agent. A rule answers from the server's rows alone; only a scene may invent facts. */
const RULES: Rule<LiveTurn>[] = [
  fillGroup,
  showScene,
  searchLinkedIn,
  remind,
  note,
  addToGroup,
  writeTo,
  reply,
  findTime,
  book,
  open,
  ...READING_RULES,
]

export const choosePlay = (asking: Asking): Play<LiveTurn> => firstFit(RULES, asking) ?? fallback
