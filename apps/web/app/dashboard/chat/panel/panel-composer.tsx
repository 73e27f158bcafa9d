import { useEffect, useRef, useState } from 'react'
import { useAgentChatDispatch, useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { OPEN_AGENT_PANEL_EVENT } from '../../shell-signals/agent-panel.ts'
import { type AskFile, attachDocument, clearAskFile, documentQuestion, useAskFile } from '../ask-file.ts'
import { AskFileChip } from '../attachments/file-chips.tsx'
import { composerPlaceholder, QiroComposer } from '../qiro-composer.tsx'
import { useQiroComposer } from '../use-qiro-composer.ts'
import { useReplyFocus } from '../use-reply-focus.ts'

const ASK_FILE_PLACEHOLDER = 'Ask about this file'

export function PanelComposer({ autoFocus }: { autoFocus: boolean }) {
  const { send, ...composer } = useQiroComposer()
  const { editDraft } = useAgentChatDispatch()
  const hasThread = useAgentChatSelector(state => state.messages.length > 0)
  const askFile = useAskFile()
  const [isAttaching, setAttaching] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  useReplyFocus(field)
  useEffect(() => {
    // `autoFocus` does nothing when the user asks for a panel that is open already.
    const focus = () => field.current?.focus({ preventScroll: true })
    window.addEventListener(OPEN_AGENT_PANEL_EVENT, focus)
    return () => window.removeEventListener(OPEN_AGENT_PANEL_EVENT, focus)
  }, [])

  async function askAbout({ documentId, name }: AskFile, text: string) {
    setAttaching(true)
    await attachDocument(documentId)
    setAttaching(false)
    editDraft(composer.voice.conversationId, draft => (draft.trim() === text ? '' : draft))
    send(documentQuestion(name, text))
    clearAskFile(documentId)
  }
  function submit(text: string) {
    if (!askFile) send(text)
    else void askAbout(askFile, text)
    return !askFile
  }

  return (
    <QiroComposer
      {...composer}
      inputRef={field}
      autoFocus={autoFocus}
      onSubmit={submit}
      holdSend={composer.holdSend || isAttaching}
      placeholder={askFile ? ASK_FILE_PLACEHOLDER : composerPlaceholder(hasThread)}
      className="[anchor-name:--composer]"
      context={askFile && <AskFileChip file={askFile} onRemove={() => clearAskFile(askFile.documentId)} />}
    />
  )
}
