import type { OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { useEffect, useEffectEvent } from 'react'
import { clearAskFile, setAskFile } from '../../chat/ask-file.ts'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import { documentName, fileGlyph, soleAttachment } from '../document-display.ts'

/** While the document shows, the assistant's panel is open and asks about it. A panel that was open before stays. */
export function useAskPanelOnFile(document: OwnedDocument): void {
  const { showAgent, hideAgent } = useContextPanelDispatch()
  const { agent } = useContextPanelState().state
  const isPanelOpen = useEffectEvent(() => agent !== null && agent.source !== 'page-mount')
  const isAsking = useEffectEvent(() => agent?.pendingAction !== undefined)
  const documentId = document.id
  const name = documentName(document)
  const glyph = fileGlyph(soleAttachment(document)?.name)

  useEffect(() => {
    const opensPanel = !isPanelOpen()
    setAskFile({ documentId, name, glyph })
    if (opensPanel) showAgent('page-mount')
    return () => {
      clearAskFile(documentId)
      // A question that waits for the running answer would be lost with the panel.
      if (opensPanel && !isAsking()) hideAgent()
    }
  }, [documentId, name, glyph, showAgent, hideAgent])
}
