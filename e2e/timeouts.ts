/** A first start makes a database, on a machine that may be busy with more. */
export const TIMEOUT_MS = 90_000
/** The options of a test that waits out several timeouts. */
export const LONG = { timeout: 5 * TIMEOUT_MS }
