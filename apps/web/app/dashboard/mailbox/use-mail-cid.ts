import { CID_SCHEME, normalizeCidReference } from '@zenqo/contracts/mail/content-id.ts'
import { ATTACHMENTS_PATH } from '@zenqo/contracts/mail/effects.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useMemo, useState } from 'react'
import { bodyFrom } from '../mail-body/html-text.ts'
import type { ResolveCid } from '../mail-body/inline-images.ts'
import { IMAGE_TYPES } from './attachment-chips.ts'
import { fetchAttachment } from './fetch-attachment.ts'

type ByContentId = ReadonlyMap<string, string>

const imageSources = (html: string) =>
  Array.from(bodyFrom(html).querySelectorAll('img'), image => image.getAttribute('src')?.trim() ?? '')

function inlineImagePaths(sources: readonly string[], resolve: ResolveCid): ByContentId {
  const paths = new Map<string, string>()
  for (const src of sources) {
    const contentId = CID_SCHEME.test(src) ? normalizeCidReference(src) : null
    const path = contentId && resolve(contentId)
    if (contentId && path?.startsWith(`${ATTACHMENTS_PATH}?`)) paths.set(contentId, path)
  }
  return paths
}

/** Returns `blob:` addresses that last until the signal aborts. An image that can't be had is left out. */
async function loadImages(paths: ByContentId, signal: AbortSignal): Promise<ByContentId> {
  const urls = new Map<string, string>()
  signal.addEventListener('abort', () => urls.forEach(url => URL.revokeObjectURL(url)))
  await Promise.allSettled(
    [...paths].map(async ([contentId, path]) => {
      const { servedType, blob } = await fetchAttachment(path, signal)
      if (IMAGE_TYPES.includes(servedType) && !signal.aborted) urls.set(contentId, URL.createObjectURL(blob))
    }),
  )
  return urls
}

/** Fetches a body's inline images, since the reading frame can't call the server, and resolves them for it. */
export function useMailCid(html: string | null, resolve: ResolveCid | undefined): ResolveCid | undefined {
  const sources = useMemo(() => (html && resolve ? imageSources(html) : []), [html, resolve])
  return useLoadedImages(sources, resolve)
}

export function useLoadedImages(sources: readonly string[], resolve: ResolveCid | undefined): ResolveCid | undefined {
  const paths = useMemo(
    () => (resolve ? inlineImagePaths(sources, resolve) : new Map<string, string>()),
    [sources, resolve],
  )
  // Keyed by content, because the resolver is made again whenever the message's row changes.
  const key = [...paths.values()].join(' ')
  const [loaded, setLoaded] = useState<{ key: string; urls: ByContentId } | null>(null)

  // A hidden reader keeps its frame, and so needs its addresses.
  useLifetimeEffect(() => {
    if (paths.size === 0) return undefined
    const controller = new AbortController()
    void loadImages(paths, controller.signal).then(urls => controller.signal.aborted || setLoaded({ key, urls }))
    return () => controller.abort()
  }, [key])

  const urls = loaded?.key === key ? loaded.urls : null
  const hasResolver = resolve !== undefined
  return useMemo(() => (hasResolver ? contentId => urls?.get(contentId) ?? null : undefined), [hasResolver, urls])
}
