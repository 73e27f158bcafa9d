/*
 * Builds the component tree of one search result: picture, title, headline, place and, where there
 * are any, mutual connections. Each part is added to the flight as a row, and the card holds just
 * the references. The card itself is returned as a value, which the caller adds as a row in turn.
 */
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { portraitImage } from '../media.ts'
import { locationOf, type Member } from '../network.ts'
import { element, type Flight, paragraph, view } from './flight.ts'

/**
 * Indexed by `degree`, so the order must follow 0 to 3.
 */
const DEGREES = ['You', '1st', '2nd', '3rd+']
const MAX_NAMED_MUTUALS = 2

/** One search result. Its parts are rows of their own, as in a page that is streamed. */
export function resultCard(flight: Flight, member: Member, mutuals: readonly Member[], now: number) {
  // The name's link and the card as a whole carry this same action.
  const action = navigation('viewSearchEntity', member)
  const title = element('div', {
    ...view('search-result-lockup-title'),
    children: [
      element('a', { action, children: member.name }),
      element('span', { children: ` • ${DEGREES[member.degree]}` }),
    ],
  })
  const parts = [
    avatar(flight, member, now),
    title,
    paragraph(member.career.headline),
    paragraph(locationOf(member)),
    ...(mutuals.length > 0 ? [socialProof(mutuals)] : []),
  ]
  // `flight.row` can be passed bare because it doesn't use `this` and ignores the index that `map`
  // adds.
  return element('div', { ...view('people-search-result'), triggers: [{ action }], children: parts.map(flight.row) })
}

function navigation(actionType: string, member: Member) {
  const content = { url: { urlValue: { url: `${LINKEDIN_ORIGIN}/in/${encodeURIComponent(member.handle)}/` } } }
  const step = { value: { content, requestedArguments: { payload: { profileId: member.memberId } } } }
  return { tracking: { actionType }, actions: [step] }
}

function avatar(flight: Flight, member: Member, now: number) {
  // Ties the figure to the name beside it through `aria-labelledby`; the handle keeps the ids of
  // different cards on a page apart.
  const labelId = `label-${member.handle}`
  const { rootUrl, artifacts } = portraitImage(member, now)
  const imageRenditions = artifacts.map(({ width, height, fileIdentifyingUrlPathSegment: suffixUrl }) => ({
    width,
    height,
    suffixUrl,
  }))
  const image = element('figure', {
    shape: 'circle',
    height: '6x',
    width: '6x',
    'aria-labelledby': labelId,
    renderPayload: { rootUrl, imageRenditions },
  })
  return element('div', { children: [element('span', { id: labelId, children: member.name }), flight.row(image)] })
}

/** "Ada is a mutual connection", "Ada and Grace are mutual connections", "Ada, Grace and 3 other mutual connections". */
function socialProof(mutuals: readonly Member[]) {
  // With a single mutual connection `second` is undefined, and the first branch below leaves it
  // out. The caller skips this function for an empty list.
  const [first, second] = mutuals.slice(0, MAX_NAMED_MUTUALS).map(mutual =>
    element('a', {
      action: navigation('seeMutualConnections', mutual),
      children: element('strong', { children: mutual.name }),
    }),
  )
  const section = (...children: unknown[]) => element('p', { ...view('search-result-social-proof-insight'), children })
  // One mutual gives -1, two give 0. Three give 1 and the singular "1 other mutual connection";
  // five give 3 and the plural.
  const others = mutuals.length - MAX_NAMED_MUTUALS
  if (others < 0) return section(first, ' is a mutual connection')
  if (others === 0) return section(first, ' and ', second, ' are mutual connections')
  return section(first, ', ', second, ` and ${others} other mutual connection${others === 1 ? '' : 's'}`)
}
