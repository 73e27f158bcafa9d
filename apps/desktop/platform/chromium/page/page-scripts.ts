import { randomUUID } from 'node:crypto'
import { LARGE_PAYLOAD_BYTES, LARGE_PAYLOAD_PATH } from '../session/large-payloads.ts'
import { createGate } from './gate.ts'
import { type BridgeSettings, runInBridge } from './in-bridge.ts'
import { runInPage } from './in-page.ts'
import { createWire } from './wire.ts'

/** Name of the script world in which bridge scripts run. */
export const BRIDGE_WORLD = 'zenqo-bridge'
export const HOST_BINDING = 'sendToHost'

/** The wire between the host and its pages, as the host has it. */
export const hostWire = createWire({
  encode: bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: text => new Uint8Array(Buffer.from(text, 'base64')),
})

/** The sources for the two script worlds of a page, in the order in which they must run. */
export function pageScripts(): { page: string; bridge: string } {
  const secret = randomUUID()
  const settings: BridgeSettings = {
    secret,
    binding: HOST_BINDING,
    largePayloadPath: LARGE_PAYLOAD_PATH,
    largePayloadBytes: LARGE_PAYLOAD_BYTES,
  }
  return {
    page: call(runInPage, String(createGate), JSON.stringify(secret)),
    bridge: call(runInBridge, String(createGate), String(createWire), JSON.stringify(settings)),
  }
}

/** The bridge script, wrapped so that the host is notified when it fails. */
export function bridgeScript(source: string): string {
  return `if (window === window.top) try {\n${source}\n} catch (error) { failBridge(error) }`
}

/** Some build tools name functions through a helper that pages don't have. */
const call = (work: (...values: never[]) => void, ...sources: string[]) =>
  `{ const __name = work => work; (${String(work)})(${sources.join(', ')}) }`
