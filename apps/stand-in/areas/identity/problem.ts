import { HttpError } from '../../http/responses.ts'

/** A refusal whose message the page shows. */
export const problem = (status: number, code: string, message: string) =>
  new HttpError(status, { error: { code, message } })
