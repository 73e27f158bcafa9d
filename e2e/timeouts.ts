/** A first start makes a database, on a machine that may be busy with more. */
export const TIMEOUT_MS = 90_000
/** The options of a test that has to be patient several times. */
export const LONG = { timeout: 5 * TIMEOUT_MS }
