import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'

/** Where a page of the application collects and leaves them. */
export const PARCEL_PATH = '/.parcels/'

/** From this size on, a message goes as a parcel: the browser's protocol takes a second for a few megabytes. */
export const PARCEL_SIZE = 64 * 1024

/** Long messages on their way between the host and a page. Each is taken once. */
export interface Parcels {
  /** Answers the path at which the page collects it. */
  leave(parcel: Uint8Array): string
  /** What the page left at this path. */
  take(path: string): Uint8Array
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
}

export function createParcels(): Parcels {
  const parcels = new Map<string, Uint8Array>()
  const take = (path: string) => {
    const parcel = parcels.get(path)
    parcels.delete(path)
    if (!parcel) throw new Error('There is no such parcel')
    return parcel
  }
  return {
    leave(parcel) {
      const path = PARCEL_PATH + randomUUID()
      parcels.set(path, parcel)
      return path
    },
    take,
    async serve(request, response) {
      const path = request.url!
      if (request.method !== 'POST') return void response.end(take(path))
      parcels.set(path, new Uint8Array(await buffer(request)))
      response.end()
    },
  }
}
