const encoder = new TextEncoder()
const BIND = 'B'.charCodeAt(0)

/**
 * The message that gives the unnamed statement its parameters, as text, in the parts that it consists of. The engine's
 * own writer copies each value seven times, which holds up a window when the value is a page of rows.
 */
export function bindMessage(values: readonly (string | null)[]): Uint8Array[] {
  const texts = values.flatMap(value => {
    if (value === null) return [int32(-1)]
    const bytes = encoder.encode(value)
    return [int32(bytes.length), bytes]
  })
  // Neither portal nor statement has a name, and no format is given for the parameters or for the results.
  const body = [Uint8Array.of(0, 0), int16(0), int16(values.length), ...texts, int16(0)]
  return [Uint8Array.of(BIND), int32(body.reduce((length, part) => length + part.length, 4)), ...body]
}

const int16 = (number: number) => Uint8Array.of(number >> 8, number)
const int32 = (number: number) => Uint8Array.of(number >> 24, number >> 16, number >> 8, number)
