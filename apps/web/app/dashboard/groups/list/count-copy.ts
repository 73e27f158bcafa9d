/**
 * Turns member counts into the text shown for a group. Null and zero get their own phrases first,
 * then a limit gives "5 of 20", and without a limit the noun follows the count, as in "1 person"
 * or "1,200 people".
 */
interface Counted {
  /** Null while unknown. */
  memberCount: number | null
  memberLimit: number | null
}

const NOUNS = { people: ['person', 'people'], members: ['member', 'members'] } as const
const digits = (count: number) => count.toLocaleString('en-US')

export const peopleCount = (count: number, noun: keyof typeof NOUNS = 'people') =>
  `${digits(count)} ${NOUNS[noun][count === 1 ? 0 : 1]}`

function describeCount({ memberCount, memberLimit }: Counted, noun: keyof typeof NOUNS, afterLimit = '') {
  if (memberCount === null) return 'Checking members'
  if (memberCount === 0) return 'No one yet'
  if (memberLimit === null) return peopleCount(memberCount, noun)
  return `${digits(memberCount)} of ${digits(memberLimit)}${afterLimit}`
}

/** Says "members" when the count includes companies, addresses or archived people. */
export const groupRowCount = (group: Counted & { displayablePeopleCount: number | null }) =>
  describeCount(group, group.memberCount === group.displayablePeopleCount ? 'people' : 'members')

/**
 * The suffix is added only beside a limit: 5 with a limit of 20 gives "5 of 20 people", and 5
 * without one gives "5 people".
 */
export const groupPageCount = (group: Counted) => describeCount(group, 'people', ' people')
