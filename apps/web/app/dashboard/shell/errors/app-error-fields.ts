/** What an error says to the user. Its technical message is not for them. */
export interface AppErrorFields {
  userMessage: string
  /** By which support finds the error. */
  correlationId: string | null
  errorCode: string | null
}

/** What is shown in the place of views that failed. */
export interface FallbackProps extends AppErrorFields {
  /** What was thrown, as it was. */
  error: unknown
  /** Renders the views again. */
  reset: () => void
}

const COPY = { unknown: 'Something went wrong.', notified: 'Something went wrong. We were notified.' }

export function readAppErrorFields(error: unknown): AppErrorFields {
  if (typeof error !== 'object' || error === null) {
    return { userMessage: COPY.unknown, correlationId: null, errorCode: null }
  }
  const { userMessage, correlationId, code } = error as Record<string, unknown>
  return {
    userMessage: textOf(userMessage) ?? COPY.notified,
    correlationId: textOf(correlationId),
    errorCode: textOf(code),
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : null)
