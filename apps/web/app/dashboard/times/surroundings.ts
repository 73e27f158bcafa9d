import type { Refiner } from 'chrono-node'

// Tested on the text up to the date, a bar and the date. "Drop by tomorrow" and "turn it on tomorrow" keep their ends.
const MARK = /∙\s*(?=\|)/
const BEFORE_DAY = [
  MARK,
  /\b(?:at|(?:after|at|before|between|by|during|for|from|in|on|over|until)\s+the|^the)\s+(?=\|)/i,
  /\bon\s+(?=\|(?:\d|new year|nye|christmas|[a-z]{3,9}\.?\s+\d\d?(?:st|nd|rd|th)?\b))/i,
  /\b(?:after|before|(?<!\b(?:come|drop|go|pass|stop|swing)\s)by|for|from|till|until)\s+(?=\|(?!(?:at|in|on)\b))/i,
  /\b(?:later|no later than|first thing|w\/c|week commencing|(?:(?:the|this)\s+)?coming)\s+(?=\|)/i,
]
const BEFORE_MONTH = [
  MARK,
  /\b(?:(?:in|by|before|for|from|until|till)\s+)?(?:(?:early|mid|late|next|this)[\s-]+)?(?=\|)/i,
]

/**
 * Takes "by" into "by Friday", "in the" into "in the evening", and the brackets into "(tomorrow)": they make no sense
 * in the text without its date.
 */
export const includeSurroundings: Refiner = {
  refine({ text }, results) {
    for (const result of results) {
      const isMonth = result.start.isCertain('month') && !result.start.isCertain('day')
      const context = `${text.slice(0, result.index)}|${result.text}`
      const prefixes = (isMonth ? BEFORE_MONTH : BEFORE_DAY).map(pattern => pattern.exec(context)?.[0] ?? '')
      const prefix = prefixes.find(Boolean) ?? ''
      // "Mid February" and "late February", but not "late next month", which keeps today's day.
      if (isMonth && !result.start.tags().has('result/relativeDate')) {
        if (/mid/i.test(prefix)) result.start.imply('day', 15)
        if (/late/i.test(prefix)) result.start.imply('day', 22)
      }
      const [start, end] = withPunctuation(text, result.index - prefix.length, result.index + result.text.length)
      result.index = start
      result.text = text.slice(start, end)
    }
    return results
  },
}

/** "(Tomorrow)", "tomorrow: call Ann", "call Ann - tomorrow". */
function withPunctuation(text: string, start: number, end: number): [number, number] {
  const [before, after] = [text.slice(0, start), text.slice(end)]
  if (before.endsWith('(') && after.startsWith(')')) return [start - 1, end + 1]
  // The library has taken the first bracket.
  if (/^\([^)]*$/.test(text.slice(start, end)) && after.startsWith(')')) return [start, end + 1]
  if (/,\s*$/.test(before) && after.startsWith(',')) return [start, end + 1]
  const [behind = ''] = (before.trim() ? /^[.!?]+$/ : /^\s*[:,;.!?–-]+/).exec(after) ?? []
  const [ahead = ''] = (after.slice(behind.length).trim() ? null : /\s*[,;:–-]\s*$/.exec(before)) ?? []
  return [start - ahead.length, end + behind.length]
}
