import { HttpError } from '../../http/responses.ts'

const STATUSES = { VALIDATION: 422, NOT_FOUND: 404, CONFLICT: 409 }

/** The cards show `message` to the user. */
export const refuse = (code: keyof typeof STATUSES, message: string, details: object = {}) =>
  new HttpError(STATUSES[code], { ok: false, code, message, ...details })
