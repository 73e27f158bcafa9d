export interface PeopleFilter {
  company?: string
  /** A city or a country. */
  place?: string
  title?: string
}

const FILLER =
  /\b(who|whom|that|which|how many|do|does|i|know|have|is|are|works?|working|lives?|living|based|with|the|title|titled|as|an?|all|my|everyone|everybody|anyone|people|contacts?|person|there|network)\b/gi

/** Reads "founders at Acme in London". Words that are neither filler nor follow "at" or "in" are taken as a title. */
export function parsePeopleFilter(words: string): PeopleFilter {
  const filter: PeopleFilter = {}
  const rest = ` ${words}`
    .replace(/ in (my network|total)\b/i, '')
    .replace(/ (at|in|from) (.+?)(?= (?:at|in|with|who|as|do|are) |$)/gi, (_, word: string, value: string) => {
      filter[word.toLowerCase() === 'at' ? 'company' : 'place'] = value.replace(/^the /i, '')
      return ''
    })
  const title = rest
    .replace(FILLER, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(?<=er|or|nt|st|ad|O)s$/, '')
  return { ...filter, ...(title && { title }) }
}

export const describeFilter = ({ company, place, title }: PeopleFilter) =>
  [title && ` with “${title}” in their title`, company && ` at ${company}`, place && ` in ${place}`]
    .filter(Boolean)
    .join('')
