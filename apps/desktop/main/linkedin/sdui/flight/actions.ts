import { isLinkedInAddress, LINKEDIN_HOSTS, LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { asList, isRecord, type JsonRecord, member } from '../../parsing/json-values.ts'

const PROFILE_PATH = /^\/in\/([^/]+)(?:\/[a-z]{2})?\/?$/i
const LINK_TARGETS = [
  ['content', 'url', 'url'],
  ['content', 'url', 'urlValue', 'url'],
  ['content', 'screen', 'url'],
]

export const viewNameOf = (record: JsonRecord): unknown => member(record, 'viewTrackingSpecs', 'viewName')
export const actionTypeOf = (action: unknown): unknown => member(action, 'tracking', 'actionType')

/** The actions of this very record, not those below it. */
export function semanticActionsOnNode(record: JsonRecord): unknown[] {
  return [record, ...asList(record.triggers)]
    .map(holder => member(holder, 'action'))
    .filter(action => action !== undefined)
}

/** The `value` records of an action's steps. */
export function stepsOf(action: unknown): JsonRecord[] {
  return asList(member(action, 'actions'))
    .map(step => member(step, 'value'))
    .filter(isRecord)
}

/** The public id that all of an action's links lead to; null when there is no link, or any leads elsewhere. */
export function navigationTarget(action: unknown): string | null {
  const links = stepsOf(action).flatMap(step => LINK_TARGETS.map(path => member(step, ...path)))
  const publicIds = new Set(links.filter(link => link !== undefined).map(semanticProfilePublicId))
  return onlyItem(publicIds)
}

/** The public id in a link to a LinkedIn profile; null for any other link. */
export function semanticProfilePublicId(link: unknown): string | null {
  if (typeof link !== 'string' || !URL.canParse(link, LINKEDIN_ORIGIN)) return null
  const url = new URL(link, LINKEDIN_ORIGIN)
  if (url.protocol !== 'https:' || !LINKEDIN_HOSTS.includes(url.host)) return null
  const encoded = PROFILE_PATH.exec(url.pathname)?.[1]
  if (!encoded || url.username || url.password || url.search || url.hash) return null
  try {
    const publicId = decodeURIComponent(encoded)
    return isLinkedInAddress(publicId) ? publicId : null
  } catch {
    return null
  }
}

/** The one item of a collection; null when it has none or several. */
export function onlyItem<Item>(items: Iterable<Item>): Item | null {
  const list = [...items]
  return list.length === 1 ? list[0]! : null
}

/** One text for each that differs by more than letter case: the last variant, in the place of the first. */
export const distinctIgnoringCase = (texts: readonly string[]): string[] => [
  ...new Map(texts.map(text => [text.toLowerCase(), text])).values(),
]
