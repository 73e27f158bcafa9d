// Where this build of the application lives. A deployment of one's own changes this file alone.

/** The product server. */
export const API_ORIGIN = 'https://zenqo.example'
/** The hosted authentication service. */
export const AUTH_ORIGIN = 'https://auth.zenqo.example'
