import { prepare, whatIsOn } from './calendar.ts'
import { aboutPerson, howManyPeople, longSilence, whoDoIKnow } from './people.ts'
import { findMail, whatIsDue, whatIsNew } from './work.ts'

/** The rules that change nothing. The first that fits answers. */
export const READING_RULES = [
  whoDoIKnow,
  howManyPeople,
  longSilence,
  prepare,
  findMail,
  whatIsDue,
  whatIsOn,
  whatIsNew,
  aboutPerson,
]
