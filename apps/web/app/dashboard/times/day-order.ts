/** Whether the language writes "1/14" for 14 January. */
export const isMonthFirst = (language: string): boolean =>
  new Intl.DateTimeFormat(language, { month: 'numeric', day: 'numeric' })
    .formatToParts()
    .find(({ type }) => type !== 'literal')?.type === 'month'
