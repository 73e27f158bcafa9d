/*
 * Draws the cards that end a sign-in, one for a spot that is held and one that welcomes, inside a
 * common frame that the text step borrows too. The cards keep no state: the layer decides which is
 * due and passes in the link or the callback.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Mark } from '@zenqo/ui/icons/mark.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ReactNode } from 'react'
import { WIDE_BUTTON } from './frame.tsx'

const HELD_CARD = {
  title: 'Your spot is held.',
  body: 'zenqo is invite only for now. Ask someone on zenqo for their invite link and open it here.',
  action: 'Text Qiro',
}
const WELCOME_CARD = {
  title: 'Networking intelligence at your fingertips:',
  items: [
    'Who knows whom, at any company',
    'A brief on anyone before you meet',
    // With a hyphen that doesn't break.
    'The right intro or follow\u2011up, drafted',
  ],
  action: 'Continue',
}
/**
 * Matched to the items of WELCOME_CARD by position, so the third line, about the intro, gets the
 * message icon. Reordering one list means reordering the other.
 */
const WELCOME_ICONS = [
  SEMANTIC_ICONS['status.people'],
  SEMANTIC_ICONS['status.calendar'],
  SEMANTIC_ICONS['status.message'],
]

/** What a sign-in ends with, where it doesn't lead straight in. */
export const Card = ({ title, children }: { title: string; children: ReactNode }) => (
  <section role="status" className="overflow-hidden rounded-xl border border-hairline bg-surface-1">
    <div aria-hidden="true" className="h-20 bg-linear-to-b from-brand-tint-2 to-transparent" />
    <div className="-mt-8 flex flex-col gap-5 p-6 pt-0">
      <div className="grid size-16 place-items-center rounded-xl border border-hairline bg-surface-0">
        <Mark aria-hidden="true" className="h-9 w-[30px] text-ink-1" />
      </div>
      <h1 className="type-title-2 text-ink-1">{title}</h1>
      {children}
    </div>
  </section>
)

/**
 * Without a link the card is text alone. With asChild the anchor itself takes on the button's
 * looks, so that no link ends up nested in a button.
 */
export const HeldCard = ({ textQiro }: { textQiro: string | null }) => (
  <Card title={HELD_CARD.title}>
    <p className="type-body text-ink-3">{HELD_CARD.body}</p>
    {textQiro !== null && (
      <Button asChild className={WIDE_BUTTON}>
        <a href={textQiro}>{HELD_CARD.action}</a>
      </Button>
    )}
  </Card>
)

/**
 * The layer doesn't close by itself while this card is due. It passes its own onClose as
 * onContinue, so the button is what ends the welcome.
 */
export const WelcomeCard = ({ onContinue }: { onContinue: (() => void) | undefined }) => (
  <Card title={WELCOME_CARD.title}>
    <ul className="flex flex-col gap-3.5 type-body text-ink-2">
      {WELCOME_CARD.items.map((item, index) => {
        // Undefined for an item past the end of the icons; such a line is drawn without one.
        const Icon = WELCOME_ICONS[index]
        return (
          <li key={item} className="flex items-center gap-3">
            {Icon && <Icon aria-hidden="true" className="size-5 shrink-0 text-ink-4" />}
            {item}
          </li>
        )
      })}
    </ul>
    <Button autoFocus className={WIDE_BUTTON} onClick={onContinue}>
      {WELCOME_CARD.action}
    </Button>
  </Card>
)
