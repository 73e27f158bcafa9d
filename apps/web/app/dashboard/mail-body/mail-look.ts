/**
 * How a mail is painted: "text" like the app's own text, "light" with its design on white, "adaptive" with its own
 * styles for the app's colour scheme.
 */
export const MAIL_LOOKS = ['text', 'light', 'adaptive'] as const
export type MailLook = (typeof MAIL_LOOKS)[number]
export type LookChoice = MailLook | 'auto'
export type Scheme = 'light' | 'dark'

/** A mail body as it is stored. The content split is validated where it is used. */
export interface RawMail {
  readonly html: string | null
  readonly text: string | null
  readonly contentSplit?: unknown
}
