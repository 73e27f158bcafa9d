/** Long enough to be written in pieces, and told from half of itself. */
export const numberedValue = (number: number) => `${number} `.repeat(50_000)
