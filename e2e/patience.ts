/** A first start makes a database, on a machine that may be busy with more. */
export const PATIENCE_MS = 90_000
/** The options of a test that has to be patient several times. */
export const LONG = { timeout: 5 * PATIENCE_MS }
