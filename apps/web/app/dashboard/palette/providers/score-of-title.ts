/** How well a command of a fixed list matches a query in lower case. */
export function scoreOfTitle({ title, keywords }: { title: string; keywords: readonly string[] }, query: string) {
  const name = title.toLowerCase()
  if (name === query) return 1
  if (name.startsWith(query)) return 0.85
  if (name.includes(query)) return 0.6
  return keywords.some(keyword => keyword.toLowerCase().includes(query)) ? 0.5 : 0
}

/** The entries that match at all, best first. */
export const byScore = <Entry>(entries: readonly Entry[], scoreOf: (entry: Entry) => number) =>
  entries
    .map(entry => ({ entry, score: scoreOf(entry) }))
    .filter(({ score }) => score > 0)
    .toSorted((a, b) => b.score - a.score)
