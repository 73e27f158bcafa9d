import type { ParsingResult, Refiner } from 'chrono-node'

/** Behind a telephone number: "070-174 06 12 15 jan", "… 10:30", "… 2027-01-15". */
const NO_DATE = String.raw`(?! (?:\d{4}-\d\d-|\d\d-\d\d-|\d\d[.:/]\d|\d\d\s+[ap]m\b|(?:0[1-9]|[12]\d|3[01])\s+(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)))`

const LOOKALIKES = [
  // A mention, which the reminder field blanks, must not be taken into "for Friday".
  /(?<=\s)\s{2,}(?=\s)/g,
  // Web and mail addresses, file names.
  /(?<!\S)\S*(?:\w\.[a-z]{2,}|:\/\/)\S*/gi,
  // "Tuesday's notes"
  /\b(?!(?:(?:year|valentine)['’]s (?:day|eve)|(?:week|month)['’]s time)\b)\w+['’]s\b/gi,
  // "INV-2026-03-11", "$12.30", "#12", "v2.10"
  /\b[A-Z]{2,}-\d[\w-]*/g,
  /(?:[$€£#]|\bv)\s?\d[\d.,]*/gi,
  // "06.12.34.56.78", "070-174 06 12", "+46 70 174 06 12", "44 80 00 08"
  /\b\d+(?:\.\d+){3,}/g,
  new RegExp(
    String.raw`(?:\+\d{1,3}|(?<!\d-)\b0\d{1,3}(?!-\d\d-\d{2,4}\s))(?:${NO_DATE}[ -]\d{2,4}){3,}\b|\b\d\d(?:${NO_DATE} \d\d){3,}\b`,
    'gi',
  ),
  // "24/7", "1:1", "step 2/3", "flats 3-4", "5 a day". But "the flat 10-12" is a time.
  /\b(?:24\/7|1:1)\b|\b(?:(?:(?:apartment|flat|room|unit)(?!\s+\d+\s*(?:-|–|to)\s*\d)|case|chapter|episode|exercise|lesson|page|part|question|slide|step|task)s?|(?:ch|ep|ex|pp?)\.?)\s+(?!\d+(?::\d|(?:-\d+)?\s?[ap]m\b|\s+(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)))[\d/]+(?:\s*(?:-|–|to)\s*\d+)?|\b\d+\s+a\s+(?:day|week|month|year)\b(?!\s+from)/gi,
  // Neither "Black Friday" nor "the first Monday in May" is the coming one.
  /\b(?:black|cyber|easter|good)\s+(?:fri|mon|sun)day\b/gi,
  /\b(?:first|second|third|fourth|last)\s+\w+day\s+(?:in|of)\s+\w+(?:[\s,]+(?:(?:at|from)\s+)?(?:noon|\d[\d:.]*(?:\s?[ap]m)?(?:\s?(?:-|–|to)\s?\d[\d:.]*(?:\s?[ap]m)?)?)\b(?!\/|\s+(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)))?/gi,
  // "Move Ann from Tuesday to Thursday" is due on neither day.
  /(?<=\b(?:change|move|postpone|reschedule|shift|switch)\b.*)\bfrom\s(?:\d+\s)?\w+(?:\s\d+)?\sto\s(?:\d+\s)?\w+(?:\s\d+)?/gi,
  // "Ask Ann whether Thursday at 4 suits her", "confirm Friday 2pm with Ann"
  /\b(?:(?:if|whether)\s(?:tomorrow|\w+day)|(?:cancel|confirm)\s(?!today)\w+day)\b(?:\s(?:at\s)?\d[\d:.]*(?:\s?[ap]m\b)?)?/gi,
  // "12 May Street", "3/4 inch"
  /(?<![\d:.])\b\d+[a-z]?\s+\w+\s+(?:[Ss]t(?:reet)?|[Rr]oad|[Rr]d|[Aa]ve(?:nue)?|[Ll]ane)\b/g,
  // "At 5 Old Mill Lane"
  /(?<![\d:.])\b\d+[a-z]?(?:\s+[A-Z][\w'’]*){1,3}\s+(?:St(?:reet)?|Road|Rd|Ave(?:nue)?|Lane|Close|Cottage|Court|Crescent|Drive|Gardens|Grove|Mews|Place|Rise|Square|Terrace|View|Way)\b/g,
  // "At 5 Oakwood on Monday at 10"
  /(?<=\bat )\d+[a-z]?(?= (?!(?:[AP]M|Sun|Mon|Tue|Wed|Thu|Fri|Sat|Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec))[A-Z].*(?:\b(?:at|by) \d|\d\s?[ap]m\b|\d:\d\d|\d-\d))/g,
  /\b(?:1\/2\s+day|\d\/\d\s+(?:inch|cups?|dozen|(?:an )?hour|kg|kilos?|lbs?|lit(?:er|re)s?|pints?|pounds?|(?:bed|bath)?rooms?|beds?|of|price))\b/gi,
  // "A waltz in 3/4", "practise Book 1/2", but neither "check in 1/8" nor "book 1/8 at Luigi's"
  /\b(?:(?:(?<!^\s*|\bto\s+)book|grade|volume)\s+\d\/\d|in\s+(?:[2-4]\/4|[69]\/8))\b/gi,
  // The name, not "tomorrow eve".
  /(?<!\b(?:[Yy]ear['’]?s|[Cc]hristmas) )\bEve\b/g,
  // Behind a time these would be time zones: "at 1pm eat with Ann".
  /\b(?:[Aa]rt|[Cc]as?t|[Ee]as?t|[Gg]et|[Hh]a[ty]|[Ll]int|[Mm]art|[Nn]ut|[Pp]et|[Vv]et|[Ww]es?t|[Ww]it)\b(?! [Cc]oast [Tt]ime\b)/g,
]

/** Blanks what only looks like a date or a part of one. The text keeps its length. */
export const maskLookalikes = (text: string): string =>
  LOOKALIKES.reduce((masked, pattern) => masked.replace(pattern, found => '_'.repeat(found.length)), text)

/** What follows a date, but no adjective: "on the 3rd about the flat", not "on the 3rd floor". */
const PHRASE_END =
  /^\s*(?:$|[<∙,.;:!?()–-]|(?:about|after|and|at|before|but|by|for|from|if|in|near|on|or|so|then|to|via|when|with)\b)/i
/** What doesn't follow a time: "look at 3 flats", "friday 20 guests come". */
const NOT_COUNTED = /^(?!\s*(?:[%€£$]|(?:\w+[^s\W]s|people|percent|eur|usd|km|kg)\b))/i

const HOLIDAY = /^(?:new year|nye|christmas|boxing|valentine)/i

/**
 * Words that are a date only behind or before certain others. A neighbouring date reads "<date>" there, a time
 * "<time>". Of each row that fits, `before` or `after` must match.
 */
const CONDITIONS: { words: RegExp; before?: RegExp; after?: RegExp }[] = [
  // "Chase invoice 1/2027", but not "renew passport 3/2027"
  { words: /^\d+\/\d{4}$/, before: /(?<!\b(?:bill|case|contract|invoice|no\.?|order|ticket)\s+)$/i },
  // "Ask April", "the July invoice"
  {
    words: /^(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*(?:\s*(?:,|-|of))?$/i,
    before: /\b(?:in|by|next|this|until|till|before|after|early|mid|late|(?:end|start|beginning) of)[\s-]+$/i,
  },
  // "Windows 11 may fail"
  { words: /\d\s+may$/, after: PHRASE_END },
  // "On the 3rd floor"
  { words: /^the \d+[a-z]+$/i, before: /^\w+\s+$/, after: PHRASE_END },
  // "In the sun", "Mrs Sun", "Sun Li", "sun cream", "SAT exam", "sat nav". "Sat dinner with Ann" begins with its day.
  { words: /^(?:sun|sat|wed)$/i, before: /(?<!\bthe\s+)$/i },
  // But "see the dr sun 4pm"
  { words: /^sun$/i, before: /(?<!\b(?:[Mm]rs?|[Mm]s|Miss|Dr|Prof)\.?\s+)$/ },
  { words: /^Sun$/, after: /^(?!\s+[A-Z])/ },
  { words: /^SAT$/, after: /^\s*(?:$|[∙<,:])/ },
  { words: /^(?:sun|sat|wed)$/i, before: /^\s*$|<time>/, after: PHRASE_END },
  {
    words: /^(?:sun|sat)$/i,
    after: /^(?!\s*(?:bed|block|cream|down|dress|glasses|in|lotion|nav|phone|protection|screen|tv|_+)\b)/i,
  },
  // "The Sunday Times", "wine for Saturday dinner", "the 9 January wedding", "the 3/4 plan"
  {
    words: /^(?:(?!.*\bday$)\w+day|\d+[a-z]*\s+[a-z]{3,}|[a-z]{3,}\s+\d+[a-z]*|\d+\/\d+)$/i,
    before: /(?<!\b(?:an?|for|re:?|the|my|our|your)\s+)$/i,
    after: PHRASE_END,
  },
  // "Print New Year's Eve menus", "order oysters for New Year's Eve"
  { words: HOLIDAY, before: /^\s*$|<time>/, after: /^\s*(?:$|[<,:;])/ },
  { words: HOLIDAY, before: /(?<!\bfor\s+)$/i, after: /^</ },
  // "Plan weekend trip", "clean up after the weekend party"
  {
    words: /^(?:after the )?weekend$/i,
    before: /^\s*$|\b(?:at|before|by|for|on|over|till|until)\s+(?:the\s+)?$/i,
    after: PHRASE_END,
  },
  // "The end of the week report"
  {
    words: /^end of (?:the |this )?week$/i,
    before: /\b(?:at|by|before|till|until)\s+(?:the\s+)?$/i,
    after: PHRASE_END,
  },
  // "A good morning message", "movie night", "midnight snack"
  { words: /^(?:morning|afternoon|evening|night|[ap]m|eve)$/i, before: /(?:>|∙|\b(?:every|each|by|until))\s*$/i },
  {
    words: /^(?:noon|midday|midnight)$/i,
    before: /(?:<date>|\b(?:at|by|before|after|until|till|around))\s*$/i,
    after: /^\s*(?:$|[<,:])/,
  },
  // "Buy 10 tomorrow", "log 14h"
  { words: /^[\d.]{1,5}h?$/i, before: />\s*$/ },
  // "3 to 5 apples", but "gym 7-8 tomorrow"
  { words: /^[\d.]{1,5}h?\s*(?:-|–|to)\s*[\d.]{1,5}h?$/i, before: />\s*$/, after: /^\s*</ },
  // "Look at 3 flats", "sell a quarter to 5 investors", "cut it by 5"
  { words: /(?:^|^@ ?|–|quarter to )\d+(?: ?ish)?$/i, after: NOT_COUNTED },
  { words: /^(?:at|from|by|before|after|till|until)\s+\d+(?:\s+to\s+\d+)?$/i, before: />\s*$/, after: NOT_COUNTED },
  { words: /^by\s+\d+$/i, before: />\s*$/, after: /^\s*</ },
  // "From 6 Jan", "from 6 to 8 June"
  {
    words: /^from\s+\d+(?:\s+to\s+\d+)?$/i,
    after: /^(?!\s+(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\b)/i,
  },
  // "Talk for 30 minutes", "a day out", "2 days after the party"
  { words: /^[+-]|\b(?:out|forward|before|after|earlier)$/i, after: /^\s*<date>/ },
  { words: /^for\b|(?:hour|hr|min|minute|second)s?\s+(?:before|after|earlier)$/i },
]

/** Drops what is no date in its place. Runs before a day is joined with its time. */
export const dropLookalikes: Refiner = {
  refine: ({ text }, results) =>
    results.filter(result => {
      const words = result.text.trim()
      if (words === text.trim()) return true
      const { before, after } = neighbours(text, result, results)
      return CONDITIONS.every(
        condition => !condition.words.test(words) || condition.before?.test(before) || condition.after?.test(after),
      )
    }),
}

function neighbours(text: string, result: ParsingResult, results: readonly ParsingResult[]) {
  const endOf = ({ index, text: words }: ParsingResult) => index + words.length
  // In "from 6 to 8 June" the month alone is no neighbour.
  const isMonth = (other: ParsingResult) =>
    /^[a-z]+$/i.test(other.text) && other.start.isCertain('month') && !other.start.isCertain('day')
  const isGap = (from: number, to: number) => from <= to && /^[\s∙]*$/.test(text.slice(from, to))
  const nameOf = (other: ParsingResult | undefined) => other && (other.start.isOnlyTime() ? '<time>' : '<date>')
  return {
    before: nameOf(results.find(other => isGap(endOf(other), result.index))) ?? text.slice(0, result.index),
    after:
      nameOf(results.find(other => isGap(endOf(result), other.index) && !isMonth(other))) ?? text.slice(endOf(result)),
  }
}

/** What a sentence says about another day than its own. */
const ABOUT_ANOTHER_DAY = [
  // "Move Ann to Thursday", "postpone the call till Monday"
  /\b(?:bring|change|move|postpone|push|reschedule|shift|switch)\s+(?!to\b).*\s(?:to|till|until)\s+$/i,
  // "See if Ann is free on Thursday", but not "call Ann if she hasn't paid by Friday"
  /\b(?:ask|check|find out|see)\b.*\b(?:if|whether)\b.*\b(?:available|can|could|free|open)\b(?!.*\b(?:by|before)\s+$)[^,;:]*$/i,
  // "Tell Ann the dinner is at 8 tomorrow", "let Ann know that Friday is off"
  /\b(?:know|remind|tell)\b.*(?:\bthat|\b(?:are|is|meet|meeting|opens|starts?))\s+(?:on\s+)?$/i,
  // "Talk to Ann about Friday", "ask Ann if next week suits her"
  /\b(?:about|if|whether)\s+$/i,
]

export const dropOtherDays: Refiner = {
  refine: ({ text }, results) =>
    results.filter(({ index, start }) => {
      const before = text.slice(0, index)
      // "Print menus for the 2pm tasting", "cancel my 4:30"
      if (start.isOnlyTime() && /\b(?:the|my|our)\s+$/i.test(before)) return false
      // "Check stock on the first Monday"
      const isWeekday = start.isCertain('weekday') && !start.isCertain('day')
      if (isWeekday && /\bthe\s+(?:first|second|third|fourth)\s+$/i.test(before)) return false
      return !ABOUT_ANOTHER_DAY.some(pattern => pattern.test(before))
    }),
}
