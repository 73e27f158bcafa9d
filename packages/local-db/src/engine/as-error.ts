/** What was raised, as an error object. */
export const asError = (failure: unknown) => (failure instanceof Error ? failure : new Error(String(failure)))
