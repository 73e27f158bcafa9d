/*
 * Turns LinkedIn's picture data into one URL for a profile photo or a company logo. Each extractor
 * looks for a vector image in the places where an answer may hold it, and `artifactUrl` joins the
 * root URL to the path segment of the one artifact that the caller's `choose` picks. Null means
 * that no place gave both parts.
 */
import { LINKEDIN_MEDIA_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { asNumber, asRecords, asText, isRecord, type JsonRecord, member } from './json-values.ts'
import { resolve, type UrnMap } from './urn-map.ts'

const VECTOR_IMAGE_TYPE = 'com.linkedin.common.VectorImage'
const LOGO_TARGET_WIDTH = 200

/**
 * An artifact without a usable width counts as 0, so it sorts behind the sized ones and cannot
 * satisfy the logo width.
 */
const widthOf = (artifact: JsonRecord) => asNumber(artifact['width']) ?? 0

/** A vector image is one picture in several sizes, its artifacts. */
function artifactUrl(image: unknown, choose: (artifacts: JsonRecord[]) => JsonRecord | undefined): string | null {
  const rootUrl = asText(member(image, 'rootUrl'))
  const segment = asText(choose(asRecords(member(image, 'artifacts')))?.['fileIdentifyingUrlPathSegment'])
  return rootUrl && segment ? rootUrl + segment : null
}

export const largestArtifactUrl = (image: unknown) =>
  artifactUrl(image, artifacts => artifacts.toSorted((a, b) => widthOf(b) - widthOf(a))[0])

export function extractPhotoUrl(entity: JsonRecord | undefined, map: UrnMap): string | null {
  const profilePicture = entity?.['profilePicture']
  const direct = asText(member(profilePicture, 'displayImage'))
  if (direct.includes(LINKEDIN_MEDIA_DOMAIN)) return direct
  const displayImage = resolve(member(profilePicture, '*displayImage'), map)
  const picture = resolve(entity?.['*picture'], map)
  // The order is the preference: `artifactUrl` gives null for an image that lacks a part, and `??`
  // then tries the next place.
  return (
    largestArtifactUrl(member(profilePicture, 'displayImageReference', 'vectorImage')) ??
    largestArtifactUrl(displayImage?.['vectorImage'] ?? displayImage?.[VECTOR_IMAGE_TYPE]) ??
    largestArtifactUrl(member(entity, 'picture', VECTOR_IMAGE_TYPE)) ??
    largestArtifactUrl(picture?.[VECTOR_IMAGE_TYPE] ?? picture?.['vectorImage']) ??
    largestArtifactUrl(member(entity, 'displayImageReference', 'vectorImage'))
  )
}

/** The first logo that is wide enough, else the last one. An answer holds the company under `data`, or is the company. */
export function extractCompanyLogoUrl(answer: unknown): string | null {
  const data = member(answer, 'data')
  // The list order decides, not the closest fit: widths 100, 200, 400 give 200, but 400, 200 give
  // 400, and 50, 100 fall back to 100.
  return artifactUrl(
    member(isRecord(data) ? data : answer, 'logos', 'logo'),
    artifacts => artifacts.find(artifact => widthOf(artifact) >= LOGO_TARGET_WIDTH) ?? artifacts.at(-1),
  )
}
