import type { LinkedInReadReceipt } from '@zenqo/contracts/linkedin/identity-reads.ts'
import type { LinkedInHttpPort, LinkedInHttpResponse } from '../http-port.ts'
import type { VoyagerPins } from '../pins/pins.ts'
import { VoyagerError } from '../voyager-error.ts'
import { voyagerHeaders } from '../voyager/headers.ts'
import { readResponseReceipt } from './read-receipt.ts'

export interface ProfileReaderDeps {
  csrf: string
  http: LinkedInHttpPort
  pins: VoyagerPins
  fetchTimeoutMs: number
}

/** Sees every response that arrived, refusals too, before the reader decides on it. */
export type ReceiptObserver = (receipt: LinkedInReadReceipt) => void

export async function requestProfiles(
  { csrf, http, pins, fetchTimeoutMs }: ProfileReaderDeps,
  query: string,
  observe: ReceiptObserver | undefined,
): Promise<{ response: LinkedInHttpResponse; body: string }> {
  const url = `${pins.profilePath}?${query}`
  try {
    const headers = voyagerHeaders(pins, csrf)
    const response = await http.fetch({ url, method: 'GET', headers, timeoutMs: fetchTimeoutMs })
    const body = await response.text()
    observe?.(readResponseReceipt(response, body))
    return { response, body }
  } catch (error) {
    if (error instanceof VoyagerError && error.receipt) observe?.(error.receipt)
    throw error
  }
}
