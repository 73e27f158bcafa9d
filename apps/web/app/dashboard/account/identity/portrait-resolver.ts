import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { portraitVariantUrl } from '@zenqo/contracts/portrait-variant.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { PortraitResource, PortraitSourceResolver } from '@zenqo/ui/people/portrait-source.ts'
import { scopeHeaders } from '@zenqo/hooks/scope-headers.ts'
import { createPersonPhotoCache, isPersonPhotoPath } from './person-photo-cache.ts'

const OWN_PORTRAITS = '/api/identity/portraits/'
const TIMEOUT_MS = 30_000

/** Lasts as long as the page. It keeps the photos of several users apart. */
const cache = createPersonPhotoCache()

/** Gets the pictures that only the signed-in user may see. Without a user nobody sees any. */
export function createPortraitResolver(scope: AccountScope | null): PortraitSourceResolver {
  return {
    accepts: source => isPersonPhotoPath(source) || isOwnPortrait(source),
    peek: source => (scope && isPersonPhotoPath(source) ? cache.peek(scope.userId, source) : null),
    async load(source, pixels, signal) {
      if (!scope || signal.aborted) return null
      if (!isPersonPhotoPath(source)) return loadOwnPortrait(scope, source, pixels, signal)
      const src = await cache.load(scope.userId, source)
      return src === null ? null : { src, release() {} }
    },
  }
}

function isOwnPortrait(source: string): boolean {
  const url = URL.parse(source)
  return url?.host === new URL(API_ORIGIN).host && url.pathname.startsWith(OWN_PORTRAITS)
}

async function loadOwnPortrait(
  scope: AccountScope,
  source: string,
  pixels: number,
  signal: AbortSignal,
): Promise<PortraitResource | null> {
  const variant = URL.parse(portraitVariantUrl(source, pixels) ?? '')
  if (!variant || !isOf(scope, variant)) return null
  const response = await fetch(variant.pathname + variant.search, {
    cache: 'no-store',
    headers: scopeHeaders(scope),
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
  })
  if (!response.ok || response.headers.get('content-type') !== 'image/webp') return null
  const picture = await response.blob()
  if (signal.aborted) return null
  const src = URL.createObjectURL(picture)
  return { src, release: () => URL.revokeObjectURL(src) }
}

/** Whether the address is a portrait of this user in this workspace, and nothing else. */
const isOf = ({ userId, workspaceId }: AccountScope, { origin, username, password, pathname, searchParams }: URL) =>
  origin === API_ORIGIN &&
  username + password === '' &&
  pathname.startsWith(`${OWN_PORTRAITS}${userId}/`) &&
  searchParams.get('workspace') === workspaceId
