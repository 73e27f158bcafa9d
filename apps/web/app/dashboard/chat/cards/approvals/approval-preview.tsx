/*
 * Lays out what an approval is about as label and value rows followed by a body. The small parts
 * are shared with other approval cards, and the full preview combines them for an outgoing message
 * with recipients, subject, time, body and attachments. An HTML body is drawn by a component that
 * loads on demand, with the plain text in its place meanwhile.
 */
import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { shownFileName } from '@zenqo/contracts/shown-names.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { lazy, Suspense, type ReactNode } from 'react'
import { chatFileSize } from '../../files/file-labels.ts'

/**
 * `lazy` expects a module with a default export, so the named one is wrapped. The mail renderer is
 * fetched when an HTML body is first shown.
 */
const EmailBody = lazy(async () => ({ default: (await import('../../../mail-body/email-body.tsx')).EmailBody }))
const AttachmentIcon = SEMANTIC_ICONS['status.attachment']

/**
 * Label "Ann" with secondary "Sales" gives "Ann <Sales>", and without a secondary just "Ann".
 */
const displayEntity = ({ label, secondary }: EntityRef) => (secondary ? `${label} <${secondary}>` : label)
/**
 * A missing or empty list gives an empty string, which the optional rows treat as absent.
 */
const displayEntities = (entities: readonly EntityRef[] = []) => entities.map(displayEntity).join(', ')

/**
 * Hidden when no row is rendered, so an empty list takes up no gap in the layout around it.
 */
export const PreviewRows = ({ children }: { children: ReactNode }) => (
  <dl className="grid grid-cols-[fit-content(40%)_1fr] gap-x-4 gap-y-0.5 text-[0.93em] empty:hidden">{children}</dl>
)

/**
 * A fragment, because both cells must be direct children of the grid to fall into its two columns.
 */
export const PreviewRow = ({ label, value }: { label: string; value: string }) => (
  <>
    <dt className="text-ink-3">{label}</dt>
    <dd className="min-w-0 whitespace-pre-wrap">{value}</dd>
  </>
)

/**
 * Renders nothing for a missing or empty text.
 */
export const PlainBody = ({ text }: { text: string | undefined }) =>
  text && <p className="whitespace-pre-wrap text-ink-2">{text}</p>

/** The message that a send approval would send. */
export function ApprovalPreview({ preview }: Pick<Approval, 'preview'>) {
  // The subject is tested against undefined, unlike the other optional fields, so an empty subject
  // still gets its row.
  const { from, subject, scheduledFor, body, bodyHtml, attachments = [] } = preview
  // Computed first because an empty result drops the row. The "To" row stays even when it is
  // empty.
  const [cc, bcc] = [displayEntities(preview.cc), displayEntities(preview.bcc)]
  return (
    <>
      <PreviewRows>
        {from && <PreviewRow label="From" value={from} />}
        <PreviewRow label="To" value={displayEntities(preview.to)} />
        {cc && <PreviewRow label="CC" value={cc} />}
        {bcc && <PreviewRow label="BCC" value={bcc} />}
        {subject !== undefined && <PreviewRow label="Subject" value={subject} />}
        {scheduledFor && <PreviewRow label="When" value={scheduledFor} />}
      </PreviewRows>
      {bodyHtml ? (
        <Suspense fallback={<PlainBody text={body} />}>
          <EmailBody html={bodyHtml} text={body ?? null} subject={subject} />
        </Suspense>
      ) : (
        <PlainBody text={body} />
      )}
      {attachments.length > 0 && (
        <ul aria-label="Attachments" className="flex flex-col gap-1 text-sm">
          {attachments.map(({ filename, size }, index) => (
            <li key={index} className="flex items-center gap-1.5">
              <AttachmentIcon size={14} className="shrink-0 text-ink-3" />
              <span className="truncate">{shownFileName(filename)}</span>
              <span className="shrink-0 text-ink-3">{chatFileSize(size)}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
