import { identityProblemSchema } from '@zenqo/contracts/identity-problem.ts'
import { isRefusal } from '@zenqo/hooks/server/server-error.ts'

/** The code and the user-facing message of a refusal, if it has them. */
export const problemOf = (error: unknown) =>
  isRefusal(error) ? identityProblemSchema.safeParse(error.body).data?.error : undefined
