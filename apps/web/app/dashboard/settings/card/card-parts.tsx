import { BackPill } from '@zenqo/ui/buttons/back-pill.tsx'
import { DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { scrollIntoSight, StatusLine } from '../parts/notices.tsx'

export const CARD_TITLE = 'Your card'
const CARD_LEDE = 'Choose what people can see when you share your card.'
const OFFLINE = 'You’re offline. Your draft stays here; reconnect to save.'

export const CardHeading = ({ title = CARD_TITLE, lede = CARD_LEDE }: { title?: string; lede?: string }) => (
  <DialogHeader className="pl-1">
    <DialogTitle>{title}</DialogTitle>
    <DialogDescription>{lede}</DialogDescription>
  </DialogHeader>
)

export const CardBack = ({ onBack }: { onBack(): void }) => (
  <BackPill className="self-start" onClick={onBack}>
    {CARD_TITLE}
  </BackPill>
)

export const OfflineLine = () => (
  <StatusLine ref={scrollIntoSight} className="scroll-my-4">
    {OFFLINE}
  </StatusLine>
)
