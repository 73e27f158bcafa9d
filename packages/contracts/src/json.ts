import type { z } from 'zod'

/** The value that a JSON text holds; null when the text is no JSON or its value does not fit. */
export function parseJsonAs<Value>(schema: z.ZodType<Value>, text: string | null): Value | null {
  if (text === null) return null
  try {
    return schema.safeParse(JSON.parse(text)).data ?? null
  } catch {
    return null
  }
}
