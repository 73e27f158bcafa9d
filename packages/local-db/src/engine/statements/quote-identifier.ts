/** A name as SQL text takes it, whatever characters it holds. */
export const quoteIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`
