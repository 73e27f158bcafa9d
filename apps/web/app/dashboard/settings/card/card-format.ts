import { parsePhoneNumberFromString } from 'libphonenumber-js/min'
import { websiteUrl } from '../../../window/website.ts'

export const cardUrl = (handle: string) => websiteUrl(`/@${handle}`)

/** The address as it is shown. */
export const cardLink = (handle: string) => cardUrl(handle).replace(/^https:\/\//, '')

export const displayPhone = (phone: string | null): string | null =>
  phone && (parsePhoneNumberFromString(phone)?.formatInternational() ?? phone)
