import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useRef, type ReactNode } from 'react'
import { useCopy } from '../message/use-copy.ts'

const COPIED_MS = 1600

export function CodeBlock({ children }: { children?: ReactNode }) {
  const code = useRef<HTMLPreElement>(null)
  const { isCopied, copy } = useCopy(COPIED_MS)
  return (
    <div className="flex items-start rounded-lg border border-hairline bg-ink-1/4">
      <pre ref={code} className="min-w-0 flex-1 overflow-x-auto px-3.5 py-2.5">
        {children}
      </pre>
      <Button
        variant="tertiary"
        size="sm"
        shape="form"
        className="m-1.5 w-16 text-xs font-medium text-ink-3"
        onClick={() => copy(code.current?.textContent.replace(/\n$/, '') ?? '')}
      >
        {isCopied ? 'Copied' : 'Copy'}
      </Button>
    </div>
  )
}
