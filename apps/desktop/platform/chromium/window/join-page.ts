import { ignoreGone, type Target } from '../browser/connection.ts'
import { BRIDGE_WORLD, bridgeScript, HOST_BINDING, hostWire, pageScripts } from '../page/page-scripts.ts'
import type { FromPage, ToPage } from '../page/page-words.ts'

export interface PageVoice {
  frameId: string
  /** Answers the very document that spoke. */
  answer(word: ToPage): void
}
export interface JoinedPage {
  /** Speaks to the main frame, with words that are packed already; a page that is not there yet hears nothing. */
  tell(packed: string): void
}

/** Puts the provider's scripts, and a bridge script if there is one, into every document that the page will show. */
export async function joinPage(
  target: Target,
  {
    mainFrameId,
    bridge,
    hear,
  }: { mainFrameId: string; bridge: string | null; hear: (word: FromPage, voice: PageVoice) => void },
): Promise<JoinedPage> {
  /** The frame of each bridge world. */
  const worlds = new Map<number, string>()
  target.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.name === BRIDGE_WORLD) worlds.set(context.id, context.auxData.frameId)
  })
  target.on('Runtime.executionContextDestroyed', ({ executionContextId }) => worlds.delete(executionContextId))
  target.on('Runtime.executionContextsCleared', () => worlds.clear())

  const speak = (world: number, packed: string) => {
    const call = { functionDeclaration: 'text => hearHost(text)', arguments: [{ value: packed }] }
    target.send('Runtime.callFunctionOn', { executionContextId: world, ...call }).catch(ignoreGone)
  }
  target.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== HOST_BINDING) return
    const frameId = worlds.get(executionContextId) ?? ''
    hear(hostWire.unpack(payload) as FromPage, {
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
      const world = [...worlds].findLast(([, frameId]) => frameId === mainFrameId)
      if (world) speak(world[0], packed)
    },
  }
}
