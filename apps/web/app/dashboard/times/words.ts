// Words that qualify a time.

const LISTS = {
  future:
    "let's lets shall we'll will plan planning schedule scheduled scheduling remind reminder meet meeting call sync " +
    'catch follow-up followup follow ping reach circle reconnect see send submit review launch ship',
  past:
    'met called spoke spoken discussed sent received finished shipped launched reviewed said mentioned wrote replied ' +
    'caught attended reached happened occurred was were',
  approximate: 'approximately roughly maybe perhaps sometime',
  vague: 'sometime soon later eventually someday whenever',
}
/**
 * "sometime" stands in two lists, so it counts both as approximate and as vague.
 */
export type WordList = keyof typeof LISTS

/**
 * The "g" flag makes `match` return each occurrence for `countWords` to add up. The word
 * boundaries keep "ship" from being found in "shipped", which belongs to the past.
 */
const patterns = (words: string) => words.split(' ').map(word => new RegExp(`\\b${word}\\b`, 'gi'))
const PATTERNS = Object.fromEntries(Object.entries(LISTS).map(([name, words]) => [name, patterns(words)])) as Record<
  WordList,
  RegExp[]
>

/** "follow-up" counts twice: "follow" is a word in it. */
export const countWords = (text: string, list: WordList) =>
  PATTERNS[list].reduce((count, pattern) => count + (text.match(pattern)?.length ?? 0), 0)

/**
 * Goes through the count because `test` on a shared "g" pattern would resume from the `lastIndex`
 * of the call before.
 */
export const hasWord = (text: string, list: WordList) => countWords(text, list) > 0

/**
 * Has no group of its own, so a pattern must wrap it, or its "|" would split the whole pattern.
 */
const FREQUENCY = 'weekly|daily|monthly|biweekly|fortnightly|yearly'
/**
 * Plurals only: "mondays" repeats, while "monday" is a single day.
 */
const WEEKDAYS = '(?:mon|tues|wednes|thurs|fri|satur|sun|week)days'
/** "Every Monday", "every other day at 9", "daily at 9", "Mondays at 9". */
export const REPEATED_BEFORE = new RegExp(
  `\\b(?:(?:every|each)(?: other| second| \\d+)?(?: (?:day|week|month|year|weekday)s?)?|${FREQUENCY}|${WEEKDAYS})\\s+$`,
  'i',
)
/** "Monday at 9 every week". */
export const REPEATED_AFTER = new RegExp(`^[\\s,]*(?:every|${FREQUENCY})\\b`, 'i')
