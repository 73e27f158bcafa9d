import type { Node } from '@tiptap/pm/model'
import type { Editor } from '@tiptap/react'
import { useLayoutEffect, useMemo, useSyncExternalStore } from 'react'
import { originalSource, resolvedCidUrl } from '../../mail-body/inline-images.ts'
import { buildResolveCid } from '../../mailbox/attachment-chips.ts'
import { useLoadedImages } from '../../mailbox/use-mail-cid.ts'
import { attachmentRefs } from './attachments.ts'
import type { Composer } from './composer.ts'

function imageSources(document: Node): string[] {
  const sources: string[] = []
  document.descendants(({ type, attrs }) => void (type.name === 'image' && sources.push(attrs['src'] ?? '')))
  return sources
}

/**
 * Shows the pictures that another program has put into the draft's text as attached files. Only the elements change: the
 * text keeps its `cid:` sources, which are what the recipient needs.
 */
export function useInlineImages(composer: Composer, editor: Editor | null): void {
  const { attachments } = useSyncExternalStore(composer.subscribe, composer.getState).values
  const resolveFile = useMemo(
    () => buildResolveCid(composer.draftId, attachmentRefs(attachments)),
    [composer, attachments],
  )
  const resolve = useLoadedImages(editor ? imageSources(editor.state.doc) : [], resolveFile)
  // With every edit, since the editor may have made the elements again.
  useLayoutEffect(() => {
    for (const image of editor?.view.dom.querySelectorAll<HTMLImageElement>('img[src]') ?? []) {
      const source = originalSource(image)
      const shown = (resolve && resolvedCidUrl(source, resolve)) ?? source
      if (shown === image.getAttribute('src')) continue
      image.dataset['zenqoCid'] = source
      image.src = shown
    }
  })
}
