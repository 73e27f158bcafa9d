/*
 * Defines which acts a home row can propose and validates the context sent for one. Strict objects
 * fix the shape and refuse unknown keys; a cross-field pass then ties the act to its subject,
 * need, peer and connector. The constant lists feed the enums, and the rule table is read by that
 * pass, so a change to a list changes what is accepted.
 */
import { z } from 'zod'
import { isUuid, lowerCaseUuid } from '../fields.ts'

// A prepared ask is an act on one subject that a row of the home board proposes.

export const CHAT_WORKING_CONTEXT_MAX_ROW_ID = 128

export const HOME_ROW_TILES = [
  'actions',
  'continuity',
  'moved',
  'activity',
  'warm_discovery',
  'intros',
  'today',
  'top_20',
  'my_network',
  'nearby',
  'notes',
  'irl',
] as const

export const PREPARED_ASK_ACTS = [
  'ask_for_help',
  'introduce',
  'draft_reply',
  'prep',
  'reconnect',
  'request_intro',
] as const
export type PreparedAskAct = (typeof PREPARED_ASK_ACTS)[number]

export const PREPARED_ASK_RECORD_SUBJECT_KINDS = ['contact', 'company', 'thread', 'event'] as const
export const PREPARED_ASK_NEED_SOURCES = ['mail', 'chat'] as const
export const PREPARED_ASK_SIGNAL_KINDS = ['feed_event'] as const

/**
 * The Record type demands an entry for each act, so a new act doesn't compile until its subjects
 * are listed here.
 */
export const PREPARED_ASK_SUBJECT_RULES: Record<PreparedAskAct, readonly PreparedAskSubject['kind'][]> = {
  ask_for_help: ['contact'],
  introduce: ['contact'],
  draft_reply: ['thread', 'contact'],
  prep: ['event', 'contact'],
  reconnect: ['contact'],
  request_intro: ['discovered_person', 'contact', 'company'],
}

const DISCOVERED_PERSON_PREFIX = 'discovery_person_v1_'
/**
 * Lowercasing comes after the check, so the prefix must already arrive in lower case; what follows
 * it must be a UUID.
 */
export const discoveredPersonRef = z
  .string()
  .refine(ref => ref.startsWith(DISCOVERED_PERSON_PREFIX) && isUuid(ref.slice(DISCOVERED_PERSON_PREFIX.length)))
  .toLowerCase()

export const contactRef = z.strictObject({ kind: z.literal('contact'), id: lowerCaseUuid })

export type PreparedAskSubject = z.infer<typeof preparedAskSubject>
/**
 * A discovered person carries a personRef and no id, which is why code that needs an id has to
 * test for it first.
 */
export const preparedAskSubject = z.union([
  z.strictObject({ kind: z.enum(PREPARED_ASK_RECORD_SUBJECT_KINDS), id: lowerCaseUuid }),
  z.strictObject({ kind: z.literal('discovered_person'), personRef: discoveredPersonRef }),
])

export type HomeRowWorkingContext = z.infer<typeof homeRowWorkingContext>
/**
 * A rowId needs 1 to 128 characters, limited to letters, digits, underscore, dot, colon and
 * hyphen.
 */
export const homeRowWorkingContext = z
  .strictObject({
    version: z.literal(1),
    kind: z.literal('home_row'),
    tile: z.enum(HOME_ROW_TILES),
    rowId: z
      .string()
      .max(CHAT_WORKING_CONTEXT_MAX_ROW_ID)
      .regex(/^[\w.:-]+$/),
    subject: preparedAskSubject,
    act: z.enum(PREPARED_ASK_ACTS),
    /** The mail or chat item that the ask answers. */
    need: z.strictObject({ source: z.enum(PREPARED_ASK_NEED_SOURCES), id: lowerCaseUuid }).optional(),
    /** The feed event that prompted the ask. */
    signal: z.strictObject({ kind: z.enum(PREPARED_ASK_SIGNAL_KINDS), id: lowerCaseUuid }).optional(),
    /** The second person of an introduction. */
    peer: contactRef.optional(),
    /** The connector of an intro request. */
    via: contactRef.optional(),
  })
  .superRefine(({ act, subject, need, peer, via }, context) => {
    const refuse = (field: string, message: string) => context.addIssue({ code: 'custom', path: [field], message })
    // Null rather than undefined matters: an absent peer or via yields undefined in the
    // comparisons below, which must not equal the subject of a discovered person.
    const subjectId = 'id' in subject ? subject.id : null
    const answersMail = need?.source === 'mail'

    if (!PREPARED_ASK_SUBJECT_RULES[act].includes(subject.kind)) {
      refuse('subject', `${act} does not take a ${subject.kind} subject.`)
    }
    // A contact subject passes only with a mail need; a chat need doesn't count. A company without
    // one gets this issue as well as the subject issue.
    if (act === 'draft_reply' && subject.kind !== 'thread' && !answersMail) {
      refuse('need', 'A reply needs a thread subject or a mail need.')
    }
    // Either is enough, and both together are accepted.
    if (act === 'introduce' && !answersMail && !peer) {
      refuse('peer', 'An introduction needs a mail need or a peer contact.')
    }
    if (peer && act !== 'introduce') refuse('peer', 'Only an introduction takes a peer.')
    if (via && act !== 'request_intro') refuse('via', 'Only an intro request takes a connector.')
    // An introduction of contact A with peer A is refused here, though each field is valid by
    // itself.
    if (peer?.id === subjectId) refuse('peer', 'An introduction needs two different people.')
    if (via?.id === subjectId) refuse('via', 'The connector cannot be the person reached.')
  })
