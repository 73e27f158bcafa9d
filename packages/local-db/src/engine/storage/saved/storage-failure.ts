/** Why saved data isn't opened. It stays as it was. */
export const storageFailure = (message: string, cause?: unknown) =>
  Object.assign(new Error(`${message} Your saved data has been preserved.`, { cause }), {
    code: 'LOCAL_DB_STORAGE_UPGRADE_REQUIRED',
  })
