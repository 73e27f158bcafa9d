/** Closes every compose window. */
export const resetCompose = (): void => {}
