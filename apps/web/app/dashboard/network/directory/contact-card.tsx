/*
 * Renders one person's card in the directory: identity and portrait above, the state of the
 * relationship and the actions in the footer. The contact is handed down whole, and the status
 * line and the actions each take what they need from it. Writing a message opens the shared
 * context panel, whereas the note and group layers open on the card itself and are counted through
 * `useHeldCards`, so that the grid doesn't move the card while one is open.
 */
import { getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { ContactIdentityDetails } from '@zenqo/ui/people/contact-identity-details.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { type ComponentProps, memo } from 'react'
import { AddToGroupMenu } from '../../groups/add-to-group-menu.tsx'
import { useStableTimestamp } from '../../lists/stable-timestamp.ts'
import { profileHref } from '../../navigation/addresses.ts'
import type { DirectoryContact } from '../../people/use-directory-lists.ts'
import { usePrepareContacts } from '../../rail/contact-preparation.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { CardActions } from './card-actions.tsx'
import { Card, CardFooter, CardLink } from './card.tsx'
import { contactCardState } from './contact-card-state.ts'
import { useHeldCards } from './held-cards.ts'
import { NoteAction } from './note-action.tsx'

const PORTRAIT_PX = 96
const GroupGlyph = SEMANTIC_ICONS['action.group']
const TouchGlyph = SEMANTIC_ICONS['action.touch']

/**
 * `memo` compares the `contact` object by identity, so a new list renders again only those cards
 * whose record was replaced. A record must therefore be replaced, not changed in place, or the
 * card keeps showing the old values.
 */
export const ContactCard = memo(({ contact }: { contact: DirectoryContact }) => {
  const { id, fullName, primaryEmail, photoUrl } = contact
  return (
    <Card name={fullName} href={profileHref(id)}>
      <div className="flex min-h-0 items-start justify-between gap-4">
        <ContactIdentityDetails contact={contact} heading="h3" compact />
        <PersonAvatar name={fullName} seed={primaryEmail ?? id} src={photoUrl} pixels={PORTRAIT_PX} />
      </div>
      <CardFooter>
        <StatusLine contact={contact} />
        <CardActions>
          <ContactActions contact={contact} />
        </CardActions>
      </CardFooter>
    </Card>
  )
})

/**
 * The hooks for the time and the time zone are called here, below the memoized card, so an update
 * from them renders this line again and not the whole card.
 */
function StatusLine({ contact }: { contact: DirectoryContact }) {
  const { label, at, emphasis, quiet } = contactCardState(
    contact,
    new Date(useStableTimestamp()),
    useTimezone().timezone,
  )
  // A quiet line is transparent but still takes up its space, so nothing in the footer shifts when
  // the pointer or the focus reaches the card.
  return (
    <p
      className={cn(
        'truncate',
        quiet && 'opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100 touch:opacity-100',
      )}
    >
      <span title={label} className={cn(emphasis && 'font-medium text-ink-1')}>
        {label}
      </span>
      {at && ' · '}
      <Time iso={at} mode="relativeLong" />
    </p>
  )
}

function ContactActions({ contact }: { contact: DirectoryContact }) {
  const { showCompose } = useContextPanelDispatch()
  const { id, fullName, linkedinUrl } = contact
  // Here, so that people who are only scrolled past aren't read.
  usePrepareContacts([id])
  // With the name in it, a screen reader can tell the Touch buttons of different cards apart.
  const touch = `Touch ${fullName}`
  return (
    <>
      {linkedinUrl && (
        <CardLink href={linkedinUrl} label="Open LinkedIn" title="Open LinkedIn">
          <LinkedinGlyph />
        </CardLink>
      )}
      {(getPreferredContactEmail(contact) ?? linkedinUrl) && (
        <HoverActionButton
          aria-label={touch}
          title={touch}
          onClick={() => showCompose(id, undefined, 'contact-rail-touch')}
        >
          <TouchGlyph />
        </HoverActionButton>
      )}
      <NoteAction contactId={id} name={fullName} />
      <AddToGroupMenu contactId={id} renderTrigger={({ expanded }) => <GroupButton isOpen={expanded} />} />
    </>
  )
}

/**
 * A component of its own, because `useHeldCards` needs the `expanded` value that only the
 * `renderTrigger` callback receives, and a hook must not be called inside such a callback. The
 * other props are spread after the label and title, so values passed in win over these.
 */
function GroupButton({ isOpen, ...button }: { isOpen: boolean } & ComponentProps<typeof HoverActionButton>) {
  useHeldCards(isOpen)
  return (
    <HoverActionButton aria-label="Add to group" title="Add to group" {...button}>
      <GroupGlyph />
    </HoverActionButton>
  )
}
