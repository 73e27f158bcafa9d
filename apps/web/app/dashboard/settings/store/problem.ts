import { identityProblemSchema } from '@zenqo/contracts/identity-problem.ts'
import { ServerError } from '@zenqo/hooks/server/server-error.ts'

/** Whether the server answered with an error status, as opposed to not answering or answering nonsense. */
export const isRefusal = (error: unknown): error is ServerError =>
  error instanceof ServerError && error.kind === 'refused'

/** The code and the user-facing message of a refusal, if it has them. */
export const problemOf = (error: unknown) =>
  isRefusal(error) ? identityProblemSchema.safeParse(error.body).data?.error : undefined
