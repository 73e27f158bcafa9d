import { positionLabel } from '@zenqo/local-db/feed/linkedin-change.ts'

// The texts of signal rows. Every input is trimmed, and an absent one counts as empty.

type Text = string | null | undefined
type Texts<Name extends string> = { [Key in Name]?: Text }

export interface ChangeDescription {
  current: string
  previous: string | null
}

const NO_VALUE = '—'
const clean = (text: Text) => text?.trim() ?? ''
const change = (current: Text, previous: Text): ChangeDescription => ({
  current: clean(current),
  previous: clean(previous) || null,
})

export const describeJobChange = (job: Texts<'previousTitle' | 'previousCompany' | 'newTitle' | 'newCompany'>) =>
  change(positionLabel(job.newTitle, job.newCompany), positionLabel(job.previousTitle, job.previousCompany))

export const describePromotion = ({
  previousTitle,
  newTitle,
  companyName,
}: Texts<'previousTitle' | 'newTitle' | 'companyName'>) =>
  change(positionLabel(newTitle, companyName), clean(previousTitle) && positionLabel(previousTitle, companyName))

export const describeHeadline = ({
  currentHeadline,
  previousHeadline,
}: Texts<'currentHeadline' | 'previousHeadline'>) => change(currentHeadline, previousHeadline)

export const describeBio = ({ currentBio, previousBio }: Texts<'currentBio' | 'previousBio'>) =>
  change(currentBio, previousBio)

export const describeLocation = ({ newLocation, previousLocation }: Texts<'newLocation' | 'previousLocation'>) =>
  change(clean(newLocation) || NO_VALUE, previousLocation)

export const describeEducation = ({ newEducation, schools = [] }: { newEducation?: Text; schools?: readonly Text[] }) =>
  clean(newEducation) || schools.map(clean).filter(Boolean).join(', ') || NO_VALUE

export const describeFunding = ({ round, amount }: Texts<'round' | 'amount'>) =>
  [clean(round), clean(amount)].filter(Boolean).join(' · ') || 'New round'

/** Digits of a right-to-left script would turn the order around the arrow. */
const latinDigits = (count: number) => count.toLocaleString(undefined, { numberingSystem: 'latn' })

export function describeHeadcount(headcount: {
  previousCount?: number | null | undefined
  newCount?: number | null | undefined
  direction?: Text
}): string {
  const { previousCount, newCount, direction } = headcount
  if (typeof previousCount === 'number' && typeof newCount === 'number') {
    return `${latinDigits(previousCount)} → ${latinDigits(newCount)} employees`
  }
  return direction === 'decline' ? 'Headcount shrinking' : 'Headcount growing'
}

export function describeEmailThread(
  thread: Texts<'name' | 'subject'> & { direction: 'sent' | 'received'; count: number },
) {
  const who = clean(thread.name) || 'them'
  const line = thread.direction === 'sent' ? `You emailed ${who}` : `${who} emailed you`
  return { line: thread.count > 1 ? `${line} · ${thread.count} msgs` : line, subject: clean(thread.subject) || null }
}
