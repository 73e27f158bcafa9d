import type { Time } from '@zenqo/contracts/time.ts'
import type { HostedMapKit } from './types.ts'

const MAPKIT_LIBRARIES = 'full-map'
const READY_CALLBACK = '__zenqoMapKitReady'
const LOAD_TIMEOUT_MS = 15_000

/** The script runs in the page that holds the bridge, so it is loaded only with a hash that pins its content. */
export interface MapKitScript {
  url: string
  integrity: string
}

const page = globalThis as { mapkit?: HostedMapKit; [READY_CALLBACK]?: () => void }
const pageNonce = () => [...document.scripts].find(script => script.nonce)?.nonce

export function loadScript({ url, integrity }: MapKitScript, time: Time): Promise<HostedMapKit> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    Object.assign(script, { src: url, integrity, crossOrigin: 'anonymous', async: true, nonce: pageNonce() ?? '' })
    Object.assign(script.dataset, { libraries: MAPKIT_LIBRARIES, callback: READY_CALLBACK })
    const timer = time.after(LOAD_TIMEOUT_MS, () => abandon('MapKit JS load timed out'))
    const onError = () => abandon('MapKit JS failed to load')

    function stopWaiting() {
      timer.cancel()
      // A late error of an abandoned script would remove the callback of the next attempt.
      script.removeEventListener('error', onError)
      delete page[READY_CALLBACK]
    }
    function abandon(message: string) {
      stopWaiting()
      script.remove()
      reject(new Error(message))
    }
    page[READY_CALLBACK] = () => {
      if (!page.mapkit) return onError()
      stopWaiting()
      resolve(page.mapkit)
    }
    script.addEventListener('error', onError)
    document.head.append(script)
  })
}
