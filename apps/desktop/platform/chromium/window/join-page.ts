/*
 * Carries messages between the host and the bridge worlds, the isolated script contexts that each
 * document gets for its bridge. A page speaks through a binding, and the host speaks by calling a
 * function in one particular world. Both directions use packed text, or a reference to a payload
 * left aside when the message is large. The map of worlds follows the contexts as documents come
 * and go, and decides where `post` delivers.
 */
import { ignoreGone, type Target } from '../browser/connection.ts'
import { BRIDGE_WORLD, bridgeScript, HOST_BINDING, hostWire, pageScripts } from '../page/page-scripts.ts'
import type { FromPage, ToPage } from '../page/page-words.ts'
import type { Packed } from '../page/wire.ts'
import { LARGE_PAYLOAD_BYTES, LARGE_PAYLOAD_PATH, type LargePayloads } from '../session/large-payloads.ts'

export interface PageVoice {
  frameId: string
  /** Replies to the very document that spoke. */
  answer(word: ToPage): void
}
export interface JoinedPage {
  /** Posts a serialised message to the main frame; it is dropped while there is no page. */
  post(packed: Packed): void
}

/** Puts the provider's scripts, and a bridge script if there is one, into every document that the page will show. */
export async function joinPage(
  target: Target,
  {
    mainFrameId,
    bridge,
    largePayloads,
    onMessage,
  }: {
    mainFrameId: string
    bridge: string | null
    largePayloads: LargePayloads
    onMessage: (word: FromPage, voice: PageVoice) => void
  },
): Promise<JoinedPage> {
  /** The bridge worlds that there are now. Only a page of the application can collect largePayloads. */
  const worlds = new Map<number, { frameId: string; takesLargePayloads: boolean }>()
  // These listeners are registered before `Runtime.enable` is sent, because enabling it also
  // reports the contexts that already exist.
  target.on('Runtime.executionContextCreated', ({ context: { id, name, origin, auxData } }) => {
    if (name === BRIDGE_WORLD)
      worlds.set(id, { frameId: auxData.frameId, takesLargePayloads: origin.endsWith('.localhost') })
  })
  target.on('Runtime.executionContextDestroyed', ({ executionContextId }) => worlds.delete(executionContextId))
  target.on('Runtime.executionContextsCleared', () => worlds.clear())

  // Large payloads are left for the page to collect, and only the value that `leave` returns goes
  // through the call. A size exactly at the limit still travels as text, as does any size for a
  // world that cannot collect.
  const speak = (world: number, packed: Packed) => {
    const isLarge = packed.size > LARGE_PAYLOAD_BYTES && worlds.get(world)?.takesLargePayloads
    const value = isLarge ? largePayloads.leave(hostWire.toBytes(packed)) : hostWire.toText(packed)
    const call = { functionDeclaration: 'text => receiveFromHost(text)', arguments: [{ value }] }
    target.send('Runtime.callFunctionOn', { executionContextId: world, ...call }).catch(ignoreGone)
  }
  target.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== HOST_BINDING) return
    const frameId = worlds.get(executionContextId)?.frameId ?? ''
    // The page makes the same choice: a payload that begins with the large payload path names
    // bytes to take, anything else is the message itself.
    const packed = payload.startsWith(LARGE_PAYLOAD_PATH)
      ? hostWire.fromBytes(largePayloads.take(payload))
      : hostWire.fromText(payload)
    onMessage(hostWire.unpack(packed) as FromPage, {
      frameId,
      // Bound to the context that spoke, not to its frame, which may show another document by the
      // time the answer is ready.
      answer: word => speak(executionContextId, hostWire.pack(word)),
    })
  })

  const scripts = pageScripts()
  await Promise.all([
    target.send('Runtime.enable'),
    target.send('Runtime.addBinding', { name: HOST_BINDING, executionContextName: BRIDGE_WORLD }),
    target.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
    target.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.bridge, worldName: BRIDGE_WORLD }),
    bridge !== null &&
      target.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgeScript(bridge), worldName: BRIDGE_WORLD }),
  ])
  return {
    post(packed) {
      // A map keeps insertion order, so the last match is the newest document. If worlds 3 and 7
      // both belong to the main frame while the older one is going away, 7 gets the message.
      const world = [...worlds].findLast(([, { frameId }]) => frameId === mainFrameId)
      if (world) speak(world[0], packed)
    },
  }
}
