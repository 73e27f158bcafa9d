import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { Message } from '../phone-flow/messages.ts'

export const MessageLine = ({ message }: { message: Message | null }) =>
  message && (
    <p role="alert" data-kind={message.kind} className="flex gap-2.5 type-secondary text-ink-2">
      <span
        aria-hidden="true"
        className={cn('mt-[7px] size-[7px] shrink-0 rounded-pill', message.tone === 'red' ? 'bg-danger' : 'bg-warning')}
      />
      {message.text}
    </p>
  )
