import { ignoreGone, type Target } from '../browser/connection.ts'
import { BRIDGE_WORLD, bridgeScript, HOST_BINDING, hostWire, pageScripts } from '../page/page-scripts.ts'
import type { FromPage, ToPage } from '../page/page-words.ts'
import type { Packed } from '../page/wire.ts'
import { PARCEL_SIZE, PARCEL_PATH, type Parcels } from '../session/parcels.ts'

export interface PageVoice {
  frameId: string
  /** Answers the very document that spoke. */
  answer(word: ToPage): void
}
export interface JoinedPage {
  /** Speaks to the main frame, with words that are packed already; a page that is not there yet hears nothing. */
  tell(packed: Packed): void
}

/** Puts the provider's scripts, and a bridge script if there is one, into every document that the page will show. */
export async function joinPage(
  target: Target,
  {
    mainFrameId,
    bridge,
    parcels,
    hear,
  }: {
    mainFrameId: string
    bridge: string | null
    parcels: Parcels
    hear: (word: FromPage, voice: PageVoice) => void
  },
): Promise<JoinedPage> {
  /** The bridge worlds that there are now. Only a page of the application can collect parcels. */
  const worlds = new Map<number, { frameId: string; takesParcels: boolean }>()
  target.on('Runtime.executionContextCreated', ({ context: { id, name, origin, auxData } }) => {
    if (name === BRIDGE_WORLD) worlds.set(id, { frameId: auxData.frameId, takesParcels: origin.endsWith('.localhost') })
  })
  target.on('Runtime.executionContextDestroyed', ({ executionContextId }) => worlds.delete(executionContextId))
  target.on('Runtime.executionContextsCleared', () => worlds.clear())

  const speak = (world: number, packed: Packed) => {
    const isParcel = packed.size > PARCEL_SIZE && worlds.get(world)?.takesParcels
    const value = isParcel ? parcels.leave(hostWire.toBytes(packed)) : hostWire.toText(packed)
    const call = { functionDeclaration: 'text => hearHost(text)', arguments: [{ value }] }
    target.send('Runtime.callFunctionOn', { executionContextId: world, ...call }).catch(ignoreGone)
  }
  target.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== HOST_BINDING) return
    const frameId = worlds.get(executionContextId)?.frameId ?? ''
    const packed = payload.startsWith(PARCEL_PATH)
      ? hostWire.fromBytes(parcels.take(payload))
      : hostWire.fromText(payload)
    hear(hostWire.unpack(packed) as FromPage, {
      frameId,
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
    tell(packed) {
      const world = [...worlds].findLast(([, { frameId }]) => frameId === mainFrameId)
      if (world) speak(world[0], packed)
    },
  }
}
