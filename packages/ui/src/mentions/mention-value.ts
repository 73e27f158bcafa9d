export const TRIGGER_CHAR = '@'

/** A text that names people and companies. */
export interface MentionValue {
  /** A mention stands in it as "@" and the name. */
  plainText: string
  mentions: readonly Mention[]
}
export interface Mention {
  /** Absent for a person. */
  kind?: 'company'
  /** Of the contact, or of the company. */
  contactId: string
  /** As it was when it was mentioned. */
  name: string
  /** Place and length of "@" and the name in the text, in UTF-16 code units. */
  offset: number
  length: number
}

export const EMPTY_VALUE: MentionValue = { plainText: '', mentions: [] }

/** Length of a mention in the text. */
export const pillTokenLength = (name: string) => TRIGGER_CHAR.length + name.length

export interface Segment {
  text: string
  mention: Mention | null
}

/** Cuts the text at its mentions. One that begins inside another is left out. */
export function buildSegments({ plainText, mentions }: MentionValue): Segment[] {
  const segments: Segment[] = []
  let cursor = 0
  const addText = (end?: number) => {
    const text = plainText.slice(cursor, end)
    if (text) segments.push({ text, mention: null })
  }
  for (const mention of mentions.toSorted((a, b) => a.offset - b.offset)) {
    if (mention.offset < cursor) continue
    addText(mention.offset)
    cursor = mention.offset + mention.length
    segments.push({ text: plainText.slice(mention.offset, cursor), mention })
  }
  addText()
  return segments
}

/** Trims the text, and moves the mentions so that they still point at their names. */
export function trimMentionValue({ plainText, mentions }: MentionValue): MentionValue {
  const lead = plainText.length - plainText.trimStart().length
  return {
    plainText: plainText.trim(),
    mentions: mentions.map(mention => ({ ...mention, offset: mention.offset - lead })),
  }
}

/** The second text below the first one. */
export function joinLines(first: MentionValue, second: MentionValue): MentionValue {
  if (!second.plainText) return first
  const lead = first.plainText.length + 1
  return {
    plainText: `${first.plainText}\n${second.plainText}`,
    mentions: [...first.mentions, ...second.mentions.map(each => ({ ...each, offset: each.offset + lead }))],
  }
}

const MENTION_FIELDS = ['kind', 'contactId', 'name', 'offset', 'length'] as const

export const isSameMentionValue = (a: MentionValue, b: MentionValue): boolean =>
  a.plainText === b.plainText &&
  a.mentions.length === b.mentions.length &&
  a.mentions.every((mention, index) => MENTION_FIELDS.every(field => mention[field] === b.mentions[index]?.[field]))
