/**
 * Quotes names and texts for SQL by doubling inner quotes.
 */
export const quoteIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`
export const quoteLiteral = (text: string) => `'${text.replaceAll("'", "''")}'`
