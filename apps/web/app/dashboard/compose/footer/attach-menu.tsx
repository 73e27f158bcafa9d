import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DropdownMenuItem, DropdownMenuSeparator } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { useId } from 'react'
import { ComposerMenu, type MenuControl } from './compose-menu.tsx'

const MAIL_IMAGE_ACCEPT = 'image/*,.heic,.heif'
const MAIL_FILE_ACCEPT = '.pdf,.xlsx,.xls,.csv,.tsv,.docx,.doc,.pptx,.ppt,.key,.numbers,.pages,.txt,.md,.zip'

const PICKERS = [
  {
    label: 'Photo or image',
    note: 'Screenshots, scans, whiteboards',
    name: 'Attach a photo or image',
    accept: MAIL_IMAGE_ACCEPT,
  },
  { label: 'File', note: 'PDF, sheet, doc, slides · 25 MB total', name: 'Attach a file', accept: MAIL_FILE_ACCEPT },
]

const AttachGlyph = SEMANTIC_ICONS['status.attachment']

export function AttachMenu({ onFiles, ...control }: MenuControl & { onFiles: (files: File[]) => void }) {
  const id = useId()
  const trigger = (
    <IconButton aria-label="Attach" title="Attach">
      <AttachGlyph />
    </IconButton>
  )
  return (
    <>
      <ComposerMenu name="attach" label="Attach" trigger={trigger} {...control}>
        {PICKERS.map(({ label, note }, index) => (
          <DropdownMenuItem
            key={label}
            className="flex-col items-start gap-0"
            onSelect={() => document.getElementById(id + index)?.click()}
          >
            {label}
            <span className="text-xs text-ink-3">{note}</span>
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <p className="px-2 py-1.5 text-xs text-ink-3">Or drop files anywhere on the message.</p>
      </ComposerMenu>
      {PICKERS.map(({ name, accept }, index) => (
        <input
          key={name}
          id={id + index}
          type="file"
          hidden
          multiple
          aria-label={name}
          accept={accept}
          onChange={({ currentTarget: input }) => {
            onFiles([...(input.files ?? [])])
            // Otherwise the same file can't be chosen again.
            input.value = ''
          }}
        />
      ))}
    </>
  )
}
