/*
 * Ties the assistant panel to the document on screen. Its effect names the document as the ask
 * target and shows the panel unless one opened elsewhere is up, and the cleanup takes both back
 * when the document changes or the page goes.
 */
import type { OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { useEffect, useEffectEvent } from 'react'
import { clearAskFile, setAskFile } from '../../chat/ask-file.ts'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import { documentName, fileGlyph, soleAttachment } from '../document-display.ts'

/** While the document shows, the assistant's panel is open and asks about it. A panel that was open before stays. */
export function useAskPanelOnFile(document: OwnedDocument): void {
  const { showAgent, hideIdleAgent } = useContextPanelDispatch()
  const { agent } = useContextPanelState().state
  const isPanelOpen = useEffectEvent(() => agent !== null && agent.source !== 'page-mount')
  const documentId = document.id
  const name = documentName(document)
  const glyph = fileGlyph(soleAttachment(document)?.name)

  useEffect(() => {
    // Settled before showAgent runs and kept for the cleanup. A panel from 'page-mount' counts as
    // not open, so it is shown again and later handed to hideIdleAgent.
    const opensPanel = !isPanelOpen()
    setAskFile({ documentId, name, glyph })
    if (opensPanel) showAgent('page-mount')
    return () => {
      clearAskFile(documentId)
      if (opensPanel) hideIdleAgent()
    }
  }, [documentId, name, glyph, showAgent, hideIdleAgent])
}
