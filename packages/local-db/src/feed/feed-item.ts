/*
 * Turns a stored event, whose `eventData` has no fixed shape, into a typed item for the feed.
 * Fields shared by all items come from the row, and the rest from readDetails, which picks a
 * reader by event type. Profile changes take a longer way: linkedinChangeOf gathers the facts,
 * classifyLinkedinChange judges them, and describeSignal shapes the result. Null from any of these
 * steps drops the event. Text fields are decoded once, at the very end.
 */
import { decodeTextFields } from '@zenqo/contracts/html-entities.ts'
import { type AddedSchool, asRecord, classifyLinkedinChange, type LinkedinChangeSignal } from './linkedin-change.ts'

/** A row of `feed_events`, with what the screen knows of its person and company. */
export interface FeedEventInput {
  id: string
  eventType: string
  title: string
  description: string | null
  contactId: string | null
  /** False when the contact was looked up and isn't there. */
  contactResolved?: boolean
  companyId: string | null
  contactName: string | null
  contactEmail?: string | null
  contactPhotoUrl: string | null
  contactTitle: string | null
  contactCompany: string | null
  companyName: string | null
  companyLogoUrl: string | null
  eventData: unknown
  isRead: boolean
  isPinned: boolean
  /** When it happened. */
  createdAt: Date
}

interface CommonFields {
  id: string
  timestamp: Date
  contactId: string | null
  contactName: string | null
  contactEmail: string | null
  contactPhotoUrl: string | null
  contactTitle: string | null
  contactCompany: string | null
  companyId: string | null
  companyName: string | null
  companyLogoUrl: string | null
  isRead: boolean
  isPinned: boolean
  /** The enrichment run that found it. */
  enrichmentRunId: string | null
}

/** One thing in the feed, ready to be shown. */
export type FeedItem = CommonFields & FeedItemDetails

/**
 * The `type` here need not equal the event's type: a 'job_change' event that is classified as a
 * promotion becomes a 'promotion' item.
 */
type FeedItemDetails =
  | {
      type: 'headline_change'
      previousHeadline: string
      currentHeadline: string
      changeDetectedAt: Date
      isPromotionLikely: boolean
      isJobChangeLikely: boolean
    }
  | { type: 'bio_change'; previousBio: string | null; currentBio: string; changeDetectedAt: Date }
  | {
      type: 'job_change'
      /**
       * 'transition' comes from a signal of kind 'job_change', the other two from a 'role_change'
       * signal that carries that jobChangeKind.
       */
      changeKind: 'role_added' | 'role_ended' | 'transition'
      previousTitle: string | null
      previousCompany: string | null
      newTitle: string
      newCompany: string
      changeDetectedAt: Date
      isPromotion: false
      isLateralMove: boolean
    }
  | { type: 'promotion'; previousTitle: string; newTitle: string; companyName: string; detectedAt: Date }
  | { type: 'role_change'; previousTitle: string; newTitle: string; companyName: string; changeDetectedAt: Date }
  | { type: 'location_change'; previousLocation: string | null; newLocation: string | null; changeDetectedAt: Date }
  | {
      type: 'education_change'
      addedSchools: AddedSchool[]
      previousEducation: string | null
      newEducation: string | null
      changeDetectedAt: Date
    }
  | { type: 'company_funding'; fundingRound: string; amount: string; date: string }
  | {
      type: 'company_headcount_change'
      companyWebsite: string | null
      previousCount: number
      newCount: number
      /**
       * Null means that no numeric percentage was given. The two counts have no such state and
       * fall back to 0.
       */
      pctChange: number | null
      changeDirection: 'growth' | 'decline'
    }
  | { type: 'system_message'; variant: MessageVariant; title: string; body: string; iconKey: string | null }

/**
 * One list serves both the type and the lookup at run time, so a variant added here is accepted by
 * both.
 */
const MESSAGE_VARIANTS = ['welcome', 'announcement', 'feature', 'maintenance'] as const
type MessageVariant = (typeof MESSAGE_VARIANTS)[number]

/**
 * Decoding goes by field name. `title` and `body` of a system message are not listed, so their
 * entities stay as they were stored.
 */
const FEED_TEXT_FIELDS = new Set([
  'contactName',
  'contactTitle',
  'contactCompany',
  'companyName',
  'previousHeadline',
  'currentHeadline',
  'previousBio',
  'currentBio',
  'previousTitle',
  'previousCompany',
  'newTitle',
  'newCompany',
  'previousLocation',
  'newLocation',
  'previousEducation',
  'newEducation',
  'schoolName',
  'degree',
  'fieldOfStudy',
  'fundingRound',
])

/** Null when the event says nothing worth showing. */
export function feedEventToFeedItem(row: FeedEventInput): FeedItem | null {
  const data = asRecord(row.eventData)
  const details = readDetails(row, data)
  // The details are spread last, so the `companyName` of a promotion or role change, taken from
  // the signal, replaces the row's.
  return details && decodeTextFields({ ...readCommonFields(row, data), ...details }, FEED_TEXT_FIELDS)
}

type Data = Readonly<Record<string, unknown>>

function readCommonFields(row: FeedEventInput, data: Data): CommonFields {
  // A contact that was looked up in vain loses its id, but an undefined `contactResolved` keeps
  // it. The name from the event data steps in only when the row's is null, not when it is empty.
  return {
    id: row.id,
    timestamp: row.createdAt,
    contactId: row.contactResolved === false ? null : row.contactId,
    contactName: row.contactName ?? textOrNull(data['contactName']),
    contactEmail: row.contactEmail ?? null,
    contactPhotoUrl: row.contactPhotoUrl,
    contactTitle: row.contactTitle,
    contactCompany: row.contactCompany,
    companyId: row.companyId,
    companyName: row.companyName,
    companyLogoUrl: row.companyLogoUrl,
    isRead: row.isRead,
    isPinned: row.isPinned,
    enrichmentRunId: textOrNull(data['enrichmentRunId']),
  }
}

function readDetails(row: FeedEventInput, data: Data): FeedItemDetails | null {
  // Facts may sit at the top level or under `metadata`. The readers below look at the top level
  // first, and `??` moves on only from null or undefined: an `amount` of 0 ends the search and
  // reads as an empty text.
  const metadata = asRecord(data['metadata'])
  switch (row.eventType) {
    case 'headline_change':
    case 'bio_change':
    case 'job_change':
    case 'promotion':
    case 'role_change':
    case 'location_change':
    case 'education_change': {
      // The classifier may return null, as for a title that goes from 'Dev' to 'dev ', and then
      // there is no item.
      const signal = classifyLinkedinChange(linkedinChangeOf(row.eventType, data))
      // A detection date that is absent or can't be parsed gives way to the time of the event.
      return signal && describeSignal(signal, parseDate(data['detectedAt']) ?? row.createdAt)
    }
    case 'company_funding':
      return {
        type: 'company_funding',
        fundingRound: textOf(
          data['fundingRound'] ?? data['roundType'] ?? metadata['fundingRound'] ?? metadata['roundType'],
        ),
        amount: fundingAmount(data['amount'] ?? data['newAmount'] ?? metadata['amount'] ?? metadata['newAmount']),
        date: textOf(data['date'] ?? data['newValue']),
      }
    case 'company_headcount_change': {
      // A percentage counts only as a real number, so the text '12' becomes null. The counts go
      // through numberOf, which does read numeric text.
      const change = data['pctChange'] ?? metadata['pctChange']
      // The direction is 'growth' unless the data says exactly 'decline'. It is not worked out
      // from the counts.
      return {
        type: 'company_headcount_change',
        changeDirection: (data['direction'] ?? metadata['direction']) === 'decline' ? 'decline' : 'growth',
        pctChange: typeof change === 'number' ? change : null,
        companyWebsite: textOrNull(data['companyWebsite']),
        previousCount: numberOf(data['previousCount'] ?? metadata['previousCount'] ?? data['previousValue']),
        newCount: numberOf(data['newCount'] ?? metadata['newCount'] ?? data['newValue']),
      }
    }
    case 'system_message':
      // An unknown or absent variant becomes 'announcement', so the message is still shown.
      return {
        type: 'system_message',
        variant: MESSAGE_VARIANTS.find(variant => variant === data['variant']) ?? 'announcement',
        title: row.title,
        body: row.description ?? '',
        iconKey: textOrNull(data['icon']),
      }
    default:
      // An unknown type costs this one event and a warning, and does not throw, so a caller can go
      // on with the others.
      console.warn(`[feed-transform] unknown event_type "${row.eventType}" for id=${row.id}`)
      return null
  }
}

/** Where events of a type can have the two values, besides `previousValue` and `newValue`. */
const VALUE_KEYS: Readonly<Record<string, { previous: string; next: string }>> = {
  location_change: { previous: 'previousLocation', next: 'newLocation' },
  education_change: { previous: 'previousEducation', next: 'newEducation' },
}

/** The event's own facts go before those of its `metadata`. */
function linkedinChangeOf(eventType: string, data: Data) {
  // Types without an entry use the general pair for both lookups. For a location change,
  // `newLocation` is tried first and `newValue` after it.
  const keys = VALUE_KEYS[eventType] ?? { previous: 'previousValue', next: 'newValue' }
  // A copy, because the lines below write to it and the event's own data must stay unchanged.
  const metadata: Record<string, unknown> = { ...asRecord(data['metadata']) }
  // `in` asks whether the key is there, so even a null at the top level overrides what `metadata`
  // holds. The classifier gets this value as `jobChangeKind`.
  if ('changeKind' in data) metadata['jobChangeKind'] = data['changeKind']
  for (const key of ['isPromotionLikely', 'isJobChangeLikely', 'addedSchools']) {
    if (key in data) metadata[key] = data[key]
  }
  // The surer flag wins, and the likely one fills in when it is null or absent:
  // `isPromotionLikely: true` alone gives `isPromotion: true`. The lateral move below works the
  // same way with `isJobChangeLikely`.
  if ('isPromotion' in data || 'isPromotionLikely' in data) {
    metadata['isPromotion'] = data['isPromotion'] ?? data['isPromotionLikely']
  }
  if ('isLateralMove' in data || 'isJobChangeLikely' in data) {
    metadata['isLateralMove'] = data['isLateralMove'] ?? data['isJobChangeLikely']
  }
  // Empty texts become null here, so the classifier sees one form of "no value". The new company
  // may also come under the key `company`.
  return {
    changeType: eventType,
    oldValue: textOrNull(data[keys.previous] ?? data['previousValue']),
    newValue: textOrNull(data[keys.next] ?? data['newValue']),
    oldTitle: textOrNull(data['previousTitle']),
    oldCompany: textOrNull(data['previousCompany']),
    newTitle: textOrNull(data['newTitle']),
    newCompany: textOrNull(data['newCompany'] ?? data['company']),
    metadata,
  }
}

/**
 * Goes by the kind that the classifier chose, no longer by the event type.
 */
function describeSignal(signal: LinkedinChangeSignal, detectedAt: Date): FeedItemDetails {
  // Promotions and role changes share these fields and need plain strings, so null becomes empty.
  // The new company goes before the previous one: a promotion that names just the old employer
  // still shows it.
  const titles = {
    previousTitle: signal.previousTitle ?? '',
    newTitle: signal.newTitle ?? '',
    companyName: signal.newCompany ?? signal.previousCompany ?? '',
  }
  // There is no default case, so under strict null checks a new kind without a branch fails to
  // compile.
  switch (signal.kind) {
    case 'headline_change':
      return {
        type: 'headline_change',
        previousHeadline: signal.previousValue ?? '',
        currentHeadline: signal.newValue ?? '',
        changeDetectedAt: detectedAt,
        isPromotionLikely: signal.isPromotionLikely,
        isJobChangeLikely: signal.isJobChangeLikely,
      }
    case 'bio_change':
      return {
        type: 'bio_change',
        previousBio: signal.previousValue,
        currentBio: signal.newValue ?? '',
        changeDetectedAt: detectedAt,
      }
    case 'location_change':
      return {
        type: 'location_change',
        previousLocation: signal.previousValue,
        newLocation: signal.newValue,
        changeDetectedAt: detectedAt,
      }
    case 'education_change':
      return {
        type: 'education_change',
        addedSchools: signal.addedSchools,
        previousEducation: signal.previousValue,
        newEducation: signal.newValue,
        changeDetectedAt: detectedAt,
      }
    case 'promotion':
      return { type: 'promotion', ...titles, detectedAt }
    case 'job_change':
      return describeJob(signal, 'transition', detectedAt)
    case 'role_change':
      // A role that was added or ended is shown as a job change. Any other role change keeps its
      // own type.
      return signal.jobChangeKind === 'role_added' || signal.jobChangeKind === 'role_ended'
        ? describeJob(signal, signal.jobChangeKind, detectedAt)
        : { type: 'role_change', ...titles, changeDetectedAt: detectedAt }
  }
}

/**
 * Unlike the shared titles above, the previous title and company stay null when unknown, so a
 * screen can tell a first job from a change.
 */
const describeJob = (
  signal: LinkedinChangeSignal,
  changeKind: 'role_added' | 'role_ended' | 'transition',
  changeDetectedAt: Date,
): FeedItemDetails => ({
  type: 'job_change',
  changeKind,
  previousTitle: signal.previousTitle,
  previousCompany: signal.previousCompany,
  newTitle: signal.newTitle ?? '',
  newCompany: signal.newCompany ?? '',
  changeDetectedAt,
  isPromotion: false,
  isLateralMove: signal.isJobChangeLikely,
})

/** A number is dollars, a text is ready to be shown. */
export function fundingAmount(value: unknown): string {
  if (typeof value === 'string') return value
  // Zero, negative and non-finite amounts read as empty, so no "$0" or "$Infinity" appears.
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return ''
  // Multiplying by 10 before rounding keeps one decimal: 1.25e9 gives 12.5, then 13, then "$1.3B".
  if (value >= 1e9) return `$${Math.round((value / 1e9) * 10) / 10}B`
  // Whole millions, so 2.5e6 reads "$3M". The unit is chosen before rounding, which is why
  // 999,999,999 reads "$1000M" and not "$1B".
  if (value >= 1e6) return `$${Math.round(value / 1e6)}M`
  return `$${value.toLocaleString('en-US')}`
}

/** From a text, or from milliseconds since 1970. */
export function parseDate(value: unknown): Date | null {
  // The type check comes first because `new Date(null)` would be a valid date in 1970.
  if (typeof value !== 'string' && typeof value !== 'number') return null
  const date = new Date(value)
  // An invalid Date is an object and would pass `??`. As null it lets the caller fall back to
  // another date.
  return Number.isNaN(date.getTime()) ? null : date
}

/**
 * Only an empty text turns into null. The number 0 becomes "0" and false becomes "false", which
 * both count as text.
 */
const textOrNull = (value: unknown) => textOf(value) || null

/**
 * Objects, arrays, null and undefined give an empty text, so "[object Object]" never reaches the
 * screen.
 */
const textOf = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''

function numberOf(value: unknown): number {
  // '40' gives 40. Null, and text that is no number, such as 'many', give 0, so the counts are
  // always finite.
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}
