import type { Row } from './phrases.ts'

const nothing = () => null
/** Phrases that only look like a time. They count before the others. */
export const LOOKALIKES: Row[] = [
  // "Buy sun cream", but not "sun call Tom" or "call Tom sun about the flat".
  [
    '([the |some ](sat|sun|wed)|{n} may|[on |by ]the {nth}|(an|a|my|our|the|your) {day}|' +
      '[after |the |this ][the ]weekend|[the ]end of [the |this ]week){noun}',
    nothing,
    'amid',
  ],
  ['Sun {Name}|Eve|SAT', nothing],
  ['sun (bed|block|cream|dress|glasses|lotion|screen)|sat (down|nav|phone|tv)|(the|some) sun|midnight snack', nothing],
  ['(black|cyber|easter|good) {day}|(first|second|third|fourth|last) {day} (in|of) [the ]\\w+', nothing],
  ['{n} \\w+ (street|road|avenue|lane|court|drive|square|place)', nothing],
  ['(this|next) may{noun}|at one{noun}|{by}one', nothing],
  ['24/7|{n}/{n} (inch|cup|cups|of|price)', nothing],
  ['(case|chapter|flight|ios|macos|page|pages|part|room|step|table for|version|windows) {n}[(/|-|\\.){n}]', nothing],
  ['(buy|owe|pay|send|transfer)[ \\w+] {n}\\.{n}(?! ?(am|pm))', nothing],
]
