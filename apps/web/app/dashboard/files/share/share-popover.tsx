/*
 * Shows a share button whose popover holds the public link, the downloads and a way to stop
 * sharing. SharePopover owns the link state through useShareLink and hands it to LinkSection, so
 * the link and its error outlast a closed popover. Opening may already request a link; otherwise
 * the button in LinkSection does, and the same button copies once a url exists. Downloads run
 * apart from the link and stay available when sharing is off.
 */
import type { ExportFormat, OwnedDocument } from '@zenqo/contracts/documents/documents.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { exportDocument } from '../document-api.ts'
import { DOWNLOAD_LABEL } from '../downloads.tsx'
import { useOneAtATime } from '../use-one-at-a-time.ts'
import { type ShareLink, useShareLink } from './use-share-link.ts'

const COPIED_MS = 1600
/**
 * Whole language tags, in upper or lower case, that get Letter paper. 'en-US' matches, while
 * 'en-GB' and a bare 'en' do not and get A4.
 */
const LETTER_LOCALES = /^(en-US|en-CA|es-US|es-MX|fr-CA)$/i
const ShareGlyph = SEMANTIC_ICONS['action.share']

const PRIVACY_GUARD_LINE = 'This includes things from your mail. Anyone with the link will see them.'
const SHARE_NOTE = 'Anyone with the link can read it. Names link to their LinkedIn.'
const COPY = {
  share: 'Share',
  making: 'Making the link',
  none: 'No link yet',
  make: 'Make link',
  copy: 'Copy link',
  copied: 'Copied',
  stop: 'Stop sharing',
}

type SharedDocument = Pick<OwnedDocument, 'id' | 'title' | 'shareUrl' | 'shareEnabled' | 'guarded'>

export function SharePopover({ document }: { document: SharedDocument }) {
  const { shareEnabled, guarded } = document
  const [open, setOpen] = useState(false)
  // shareUrl only seeds the hook's state on the first render. A later value in the document prop
  // does not replace the link held here.
  const link = useShareLink(document.id, document.shareUrl ?? null)

  // Runs for both opening and closing. With a url in hand, opening again sends no request; while
  // the url is still null after a failed attempt, the next opening of an unguarded document tries
  // again.
  function handleOpenChange(isOpen: boolean) {
    setOpen(isOpen)
    // A document with material from the user's mail gets a link only when they press for it.
    if (isOpen && shareEnabled && !guarded && !link.url && !link.busy) void link.make()
  }
  // stop resolves to false when a link is still held, and the popover then stays open so that
  // LinkSection can show the problem.
  async function stopSharing() {
    if (await link.stop()) setOpen(false)
  }

  return (
    <Popover open={open} onOpenChange={handleOpenChange}>
      <PopoverTrigger asChild>
        <IconButton
          aria-label={COPY.share}
          title={COPY.share}
          className="aria-expanded:bg-surface-2 aria-expanded:text-ink-1"
        >
          <ShareGlyph />
        </IconButton>
      </PopoverTrigger>
      <PopoverContent
        aria-label={COPY.share}
        align="end"
        sideOffset={8}
        className="w-[350px] divide-y divide-hairline-strong p-0"
      >
        {shareEnabled && <LinkSection link={link} guarded={guarded} />}
        <ExportRow document={document} />
        {shareEnabled && link.url && (
          <div className="p-1.5">
            <Button
              variant="tertiary"
              size="sm"
              className="font-medium text-danger hover:text-danger"
              disabled={link.busy}
              onClick={stopSharing}
            >
              {COPY.stop}
            </Button>
          </div>
        )}
      </PopoverContent>
    </Popover>
  )
}

function LinkSection({ link: { url, busy, problem, make }, guarded }: { link: ShareLink; guarded: boolean }) {
  const [copied, setCopied] = useState(false)
  // Puts the label back 1600 ms after a copy. Copying again within that time sets the same value,
  // so the effect does not rerun and the time is not extended.
  useEffect(() => (copied ? after(COPIED_MS, () => setCopied(false)) : undefined), [copied])
  // After a refusal the button just goes on offering the copy.
  const copy = (text: string) =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => {},
    )
  const copyLabel = copied ? COPY.copied : COPY.copy
  // Seen only while url is null; otherwise the field shows the url without its scheme.
  const placeholder = busy ? COPY.making : COPY.none

  return (
    <div className="flex flex-col gap-3 p-4">
      {guarded && (
        <p className="type-secondary rounded-md bg-warning-tint px-3 py-2 text-ink-1">{PRIVACY_GUARD_LINE}</p>
      )}
      <div className="flex items-center gap-2">
        <p className="flex-1 truncate rounded-md border border-hairline-strong px-3 text-sm leading-[34px] text-ink-3 select-all">
          {url?.replace(/^https?:\/\//, '') ?? placeholder}
        </p>
        <Button shape="form" className="min-w-22" disabled={busy} onClick={() => void (url ? copy(url) : make())}>
          {url ? copyLabel : COPY.make}
        </Button>
      </div>
      <p className="type-caption text-ink-3">{SHARE_NOTE}</p>
      {problem && (
        <p role="alert" className="type-caption text-danger">
          {problem}
        </p>
      )}
    </div>
  )
}

function ExportRow({ document }: { document: SharedDocument }) {
  // One download at a time for the three buttons together: while PDF runs, a press on Word is
  // ignored and only PDF is marked busy.
  const { run, running } = useOneAtATime((format: ExportFormat) => exportDocument(document, format))
  const pdf = LETTER_LOCALES.test(navigator.language) ? 'pdf-letter' : 'pdf-a4'
  // The keys are the labels and also set the order of the buttons.
  const formats = { Markdown: 'md', PDF: pdf, Word: 'docx' } as const
  return (
    <div className="flex items-center py-2 pr-2 pl-4">
      <span className="flex-1 text-sm text-ink-3">{DOWNLOAD_LABEL}</span>
      {Object.entries(formats).map(([label, format]) => (
        <Button
          key={label}
          variant="tertiary"
          size="sm"
          aria-busy={running === format}
          className="font-medium aria-busy:animate-breathe"
          onClick={() => run(format)}
        >
          {label}
        </Button>
      ))}
    </div>
  )
}
