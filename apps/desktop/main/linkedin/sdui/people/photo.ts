/*
 * Finds the address of a person's photo in the lists of their card. `semanticPrimaryPhotoUrl`
 * looks for the one list that opens with the person's name and resolves its image reference;
 * `primaryPhotoUrlFromRow` then checks that the image is an avatar with that label and picks a
 * rendition. Whatever is missing, ambiguous or on another host gives null, not a guess.
 */
import { LINKEDIN_MEDIA_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { trimOrNull, member } from '../../parsing/json-values.ts'
import { onlyItem } from '../flight/actions.ts'
import { referencedRow, type RowsById } from '../flight/rows.ts'
import { isFlightElement, propsOf, semanticTextOf } from '../flight/walks.ts'

export const MAX_LINKEDIN_PHOTO_URL_LENGTH = 2048
export const MAX_LINKEDIN_PHOTO_DIMENSION = 10_000

/**
 * A card also shows the faces of mutual connections. The person's own is the image that is labelled with their name:
 * a list of the label element and a reference to the image's row.
 */
export function semanticPrimaryPhotoUrl(cardLists: readonly unknown[][], byId: RowsById, name: string): string | null {
  // Two lists whose labels both read as this name leave no single binding, and the photo is then
  // null.
  const binding = onlyItem(
    cardLists.flatMap(([label, ...images]) => {
      const labelId = isFlightElement(label) ? trimOrNull(propsOf(label).id) : null
      return labelId !== null && semanticTextOf(label, byId) === name ? [{ labelId, images }] : []
    }),
  )
  return binding && primaryPhotoUrlFromRow(referencedRow(onlyItem(binding.images), byId), binding.labelId)
}

/** The largest rendition of an avatar. */
export function primaryPhotoUrlFromRow(row: unknown, labelId: string): string | null {
  const props = isFlightElement(row) ? propsOf(row) : null
  const isAvatar = props?.shape === 'circle' && props.height === '6x' && props.width === '6x'
  if (!isAvatar || props['aria-labelledby'] !== labelId) return null
  const rootUrl = trimOrNull(member(props.renderPayload, 'rootUrl'))
  const renditions = member(props.renderPayload, 'imageRenditions')
  if (!rootUrl || !isTrustedLinkedInPhotoUrl(rootUrl) || !Array.isArray(renditions)) return null

  const candidates = renditions.flatMap(rendition => {
    // An unusable width or height counts as 0, which makes the product 0 and drops the rendition.
    const pixels = dimensionOf(member(rendition, 'width')) * dimensionOf(member(rendition, 'height'))
    const suffix = trimOrNull(member(rendition, 'suffixUrl'))
    // The joined address is checked again because a suffix can change what the root showed: after
    // a root without a closing slash, it would continue the host name.
    return pixels > 0 && suffix && isTrustedLinkedInPhotoUrl(rootUrl + suffix)
      ? [{ pixels, url: rootUrl + suffix }]
      : []
  })
  const maxPixels = candidates.reduce((max, { pixels }) => Math.max(max, pixels), 0)
  // The same address listed twice counts once, but two addresses of equal size give null. Without
  // candidates the set is empty, which also gives null.
  return onlyItem(new Set(candidates.filter(({ pixels }) => pixels === maxPixels).map(({ url }) => url)))
}

export function isTrustedLinkedInPhotoUrl(text: string): boolean {
  const url = text.length <= MAX_LINKEDIN_PHOTO_URL_LENGTH ? parseUrl(text) : null
  // Text that is too long or cannot be parsed is null here. Its protocol is then undefined, so the
  // first test rejects it too.
  if (url?.protocol !== 'https:' || url.username || url.password || url.port || url.hash) return false
  // The dot demands a true subdomain; a host that merely ends in the same letters fails.
  return url.hostname === LINKEDIN_MEDIA_DOMAIN || url.hostname.endsWith(`.${LINKEDIN_MEDIA_DOMAIN}`)
}

/** 0 for a value that is no usable size. */
const dimensionOf = (value: unknown) =>
  typeof value === 'number' && Number.isInteger(value) && value > 0 && value <= MAX_LINKEDIN_PHOTO_DIMENSION ? value : 0
