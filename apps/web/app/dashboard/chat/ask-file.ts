import { inputAnswerSchema } from '@zenqo/contracts/chat/inputs.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useSyncExternalStore } from 'react'
import { queueInputsForNextMessage } from '../chat-session/queued-inputs.ts'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import type { FileGlyphKind } from './file-tile.tsx'

/** The open document, which the panel's next question is about. */
export interface AskFile {
  documentId: string
  name: string
  glyph: FileGlyphKind
}

const askFile = createObservable<AskFile | null>(null)

export const useAskFile = () => useSyncExternalStore(askFile.subscribe, askFile.getState)

export const setAskFile = askFile.setState

export function clearAskFile(documentId: string): void {
  if (askFile.getState()?.documentId === documentId) askFile.setState(null)
}

export const documentQuestion = (title: string, question: string) => `About the file "${title}": ${question.trim()}`

/** Makes a stored document an input of the next message. When that fails, the message goes without it. */
export async function attachDocument(documentId: string): Promise<void> {
  const request = { body: { documentId }, schema: inputAnswerSchema }
  const answer = await callServer('/api/qiro/inputs/document', request).catch(() => null)
  if (answer) queueInputsForNextMessage([answer.input.id])
}

/** Returns a function that opens the panel and sends a prompt with the document attached. */
export function useAskAboutFile(documentId: string): (text: string) => Promise<void> {
  const { showAgent } = useContextPanelDispatch()
  return async text => {
    await attachDocument(documentId)
    showAgent(undefined, text)
  }
}
