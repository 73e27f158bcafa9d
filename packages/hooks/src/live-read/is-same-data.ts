/** Compares what queries return: values, times and JSON. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (a === b) return true
  // An array never equals a plain object, even with the same keys: ['x'] differs from { 0: 'x' }.
  if (!isObject(a) || !isObject(b) || Array.isArray(a) !== Array.isArray(b)) return false
  // Dates have no enumerable keys of their own, so the comparison below would find any two of them
  // equal.
  if (a instanceof Date || b instanceof Date) return Number(a) === Number(b)
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every(key => isSameData(a[key], b[key]))
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null
