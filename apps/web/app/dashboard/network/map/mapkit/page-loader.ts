import { systemTime } from '@zenqo/contracts/time.ts'
import { clientEnv } from '../../../../window/client-env.ts'
import { createMapKitLoader } from './loader.ts'
import { createTokenCache, fetchMapKitToken } from './token.ts'

const { VITE_ZENQO_MAPKIT_SCRIPT_URL: url, VITE_ZENQO_MAPKIT_SCRIPT_INTEGRITY: integrity } = clientEnv

/** One for the page, so that opening the map again loads neither the framework nor a token. */
export const { loadMapKit, getMapKitFailure, onMapKitFailure, retryMapKit } = createMapKitLoader({
  script: url && integrity ? { url, integrity } : null,
  loadBuiltIn: async () => (await import('../atlas/atlas-kit.ts')).atlasKit,
  tokens: createTokenCache(fetchMapKitToken, systemTime),
  time: systemTime,
})
