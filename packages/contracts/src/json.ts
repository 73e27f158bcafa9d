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

/** Whether two JSON values are the same, in whatever order their keys are. They may hold times. */
export function isSameJson(a: unknown, b: unknown): boolean {
  if (!isObject(a) || !isObject(b)) return Object.is(a, b)
  if (a instanceof Date || b instanceof Date) return Number(a) === Number(b)
  const keys = Object.keys(a)
  const isAlike = Array.isArray(a) === Array.isArray(b) && keys.length === Object.keys(b).length
  return isAlike && keys.every(key => Object.hasOwn(b, key) && isSameJson(a[key], b[key]))
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** The value itself when it is an object that is not a list, otherwise null. */
export function record(value: unknown): Record<string, unknown> | null {
  return isObject(value) && !Array.isArray(value) ? value : null
}
