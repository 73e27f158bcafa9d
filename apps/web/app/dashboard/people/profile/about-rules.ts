import type { ExperienceRole, ProfileAbout } from '@zenqo/contracts/profile-about.ts'
import type { Contact } from '@zenqo/local-db/display/contact.ts'
import { formatInTz } from '@zenqo/ui/time/zones.ts'

const YEAR_AND_MONTH = /^\d{4}-(?:0[1-9]|1[0-2])$/

/** The provider's roles, with the contact's own title and company in place of the current one: the user may have edited them. */
export function profileExperience(
  contact: Pick<Contact, 'currentTitle' | 'currentCompanyName'>,
  provider: readonly ExperienceRole[],
): readonly ExperienceRole[] {
  const title = contact.currentTitle?.trim()
  const companyName = contact.currentCompanyName?.trim()
  const own = { title, companyName, isCurrent: true }
  if (provider.length === 0) return title || companyName ? [own] : []
  if (!title || !companyName) return provider
  const current = provider.filter(({ isCurrent }) => isCurrent)
  const replaced = current.find(role => role.companyName?.toLowerCase() === companyName.toLowerCase()) ?? current[0]
  if (!replaced) return provider
  return [{ ...own, startDate: replaced.startDate }, ...provider.filter(role => role !== replaced)]
}

const experienceDate = (value: string | null | undefined) =>
  value && YEAR_AND_MONTH.test(value) ? formatInTz(new Date(`${value}-01`), 'UTC', 'MMM yyyy') : value

export const joinPresent = (...parts: (string | number | null | undefined)[]) => parts.filter(Boolean).join(' · ')

export const profileExperienceDates = ({ startDate, endDate, isCurrent }: ExperienceRole): string =>
  joinPresent(experienceDate(startDate), isCurrent ? 'Present' : experienceDate(endDate))

export type ChannelRow = ProfileAbout['linkedChannels'][number]

/** The addresses and the number on the contact, then the linked channels; each value once. */
export function contactChannels(
  contact: Pick<Contact, 'workEmail' | 'primaryEmail' | 'personalEmail' | 'phoneNumber'>,
  linked: readonly ChannelRow[],
): ChannelRow[] {
  const work = contact.workEmail?.trim()
  const phone = contact.phoneNumber?.trim() ?? ''
  const rows: ChannelRow[] = [
    { channel: 'email', label: work ? 'Work email' : 'Email', value: work || (contact.primaryEmail?.trim() ?? '') },
    { channel: 'email', label: 'Personal email', value: contact.personalEmail?.trim() ?? '' },
    { channel: 'phone', label: 'Mobile', value: phone, href: `tel:${phone}` },
    ...linked,
  ]
  const values = rows.map(({ value }) => value.toLowerCase())
  return rows.filter(({ value }, index) => value && values.indexOf(value.toLowerCase()) === index)
}
