import type { SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { ChatMarkdown } from '../markdown/chat-markdown.tsx'
import { PlainTextBoundary } from '../markdown/plain-text-boundary.tsx'
import type { ReferenceCallbacks } from './callbacks.ts'
import { useSmoothText } from './use-smooth-text.ts'

interface ProseProps {
  text: string
  streaming?: boolean | undefined
  references?: readonly SemanticReference[] | undefined
  callbacks?: ReferenceCallbacks | undefined
}

export function Prose({ text, streaming = false, references, callbacks }: ProseProps) {
  const shown = useSmoothText(text, streaming)
  return (
    <PlainTextBoundary text={shown}>
      <ChatMarkdown
        text={shown}
        streaming={streaming || shown.length < text.length}
        references={references}
        onOpenPerson={callbacks?.onOpenPerson}
        onOpenCompany={callbacks?.onOpenCompany}
        onOpenObject={callbacks?.onOpenObject}
        renderPersonChip={callbacks?.renderPersonChip}
      />
    </PlainTextBoundary>
  )
}
