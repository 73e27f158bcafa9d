import { types } from '@electric-sql/pglite'

/** Read a time as the database prints it. Runs for each one of every result. */
export const TIME_PARSERS = Object.fromEntries(
  [types.DATE, types.TIMESTAMP, types.TIMESTAMPTZ].map(type => {
    const parse = types.parsers[type]!
    return [
      type,
      (text: string) => (text.startsWith('00') || text.endsWith(' BC') ? parseEarlyTime(text) : parse(text)),
    ]
  }),
)

/** `new Date` takes a year below 100 for another or for none, and knows no BC, except in the long form of ISO 8601. */
function parseEarlyTime(text: string): Date {
  const [, digits, rest, era] = /^(\d+)(.*?)( BC)?$/.exec(text)!
  const year = era ? 1 - Number(digits) : Number(digits)
  const isoYear = `${year < 0 ? '-' : '+'}${String(Math.abs(year)).padStart(6, '0')}`
  return new Date(isoYear + rest!.replace(' ', 'T').replace(/(:.*[+-]\d\d)$/, '$1:00'))
}
