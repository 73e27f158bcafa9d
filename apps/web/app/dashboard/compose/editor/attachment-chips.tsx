import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ComposeAttachment } from '../core/attachments.ts'
import { fileKind } from '../../pieces/file-kind.ts'
import { attachmentMeta } from './attachment-labels.ts'

const RemoveGlyph = SEMANTIC_ICONS['action.close']

interface ComposeAttachmentChipsProps {
  attachments: readonly ComposeAttachment[]
  onRemove?: ((key: string) => void) | undefined
}

export function ComposeAttachmentChips({ attachments, onRemove }: ComposeAttachmentChipsProps) {
  if (attachments.length === 0) return null
  return (
    <ul aria-label="Attachments" className="flex max-h-36 shrink-0 flex-wrap gap-1.5 overflow-y-auto px-4 py-2">
      {attachments.map(attachment => (
        <li
          key={attachment.key}
          data-status={attachment.status}
          // A refused file blocks the send, so it must not be out of sight.
          className="group relative flex max-w-42 items-center gap-2 overflow-hidden rounded-md border border-hairline-strong p-1.5 data-[status=error]:order-first data-[status=error]:max-w-64 data-[status=error]:border-danger/40"
        >
          <span className="flex size-8 shrink-0 items-center justify-center rounded-sm bg-tab-pill text-[9px] font-semibold text-ink-2">
            {fileKind(attachment.filename)}
          </span>
          <span className="flex min-w-0 flex-col text-xs leading-snug">
            <span title={attachment.filename} className="truncate text-ink-1">
              {attachment.filename}
            </span>
            <span className="truncate text-ink-3 group-data-[status=error]:text-danger">
              {attachmentMeta(attachment)}
            </span>
          </span>
          {onRemove && (
            <IconButton
              size="sm"
              aria-label={`Remove ${attachment.filename}`}
              className="size-5"
              // The keyboard stays where the user writes, be it in the address.
              onMouseDown={event => event.preventDefault()}
              onClick={() => onRemove(attachment.key)}
            >
              <RemoveGlyph />
            </IconButton>
          )}
          {attachment.status === 'uploading' && (
            <span
              className="absolute bottom-0 left-0 h-0.5 bg-brand transition-[width]"
              style={{ width: `${attachment.progress}%` }}
            />
          )}
        </li>
      ))}
    </ul>
  )
}
