import { asList, asNumber, asText, firstText, isRecord, type JsonRecord, member } from './json-values.ts'
import { extractPhotoUrl } from './photos.ts'
import { type ConnectionsPage, profileUrlOf, type VoyagerConnection } from './records.ts'
import { buildUrnMap, includedOf, resolve, typeNameOf, type UrnMap } from './urn-map.ts'

const MEMBER_REFERENCES = ['connectedMemberResolutionResult', 'connectedMember', 'member', 'miniProfile'].flatMap(
  name => [`*${name}`, name],
)

export function parseConnectionsResponse(response: unknown, start: number, pageSize: number): ConnectionsPage {
  const included = includedOf(response)
  const map = buildUrnMap(included)
  const data = member(response, 'data')
  const listed = asList(member(data, '*elements') ?? member(data, 'elements'))
  const references = listed.length > 0 ? listed : included.filter(looksLikeConnection)
  const connections = references.flatMap(reference => parseConnection(resolve(reference, map), map) ?? [])
  const paging = (name: string) => asNumber(member(data, 'paging', name))
  const total = paging('total')
  return {
    connections,
    paging: { start: paging('start') ?? start, count: paging('count') ?? pageSize, ...(total !== null && { total }) },
    dropped: references.length - connections.length,
  }
}

const looksLikeConnection = (entity: JsonRecord) =>
  typeNameOf(entity).includes('Connection') ||
  asText(entity['entityUrn']).includes('connection') ||
  '*connectedMemberResolutionResult' in entity

function parseConnection(connection: JsonRecord | undefined, map: UrnMap): VoyagerConnection | null {
  const person = MEMBER_REFERENCES.map(name => resolve(connection?.[name], map)).find(Boolean)
  if (!person) return null
  const mini = isRecord(person['miniProfile']) ? person['miniProfile'] : person
  const either = (name: string) => firstText(mini[name], person[name])

  const entityUrn = firstText(person['entityUrn'], mini['entityUrn'])
  const publicIdentifier = either('publicIdentifier') ?? /fsd_profile:([^,)]*)/.exec(entityUrn ?? '')?.[1]
  if (!publicIdentifier) return null

  const headline = firstText(mini['occupation'], person['headline'], mini['headline'])
  const [, title, employer] = /^(.*?) at (.*)$/s.exec(headline ?? '') ?? []
  const company = readCompany(either('*company'), mini['company'] ?? person['company'], map)
  const geoOf = (entity: JsonRecord) => resolve(member(entity, 'geoLocation', '*geo'), map)
  const geo = geoOf(mini) ?? geoOf(person)
  return {
    publicIdentifier,
    firstName: either('firstName') ?? '',
    lastName: either('lastName') ?? '',
    headline,
    photoUrl: extractPhotoUrl(mini, map) ?? extractPhotoUrl(person, map),
    linkedinUrl: profileUrlOf(publicIdentifier),
    currentTitle: title?.trim() ?? null,
    currentCompany: company.name ?? employer?.trim() ?? null,
    currentCompanyUrn: company.urn,
    locationName: firstText(
      geo?.['defaultLocalizedName'],
      either('geoLocationName'),
      either('locationName'),
      geo?.['defaultLocalizedNameWithoutCountryName'],
    ),
    connectionDegree: '1st',
    entityUrn,
  }
}

function readCompany(reference: string | null, embedded: unknown, map: UrnMap) {
  const describe = (company: JsonRecord, fallbackUrn: string | null) => ({
    name: firstText(company['name'], company['companyName']),
    urn: firstText(company['entityUrn'], fallbackUrn),
  })
  const entity = resolve(reference, map)
  const referenced = entity ? describe(entity, reference) : { name: null, urn: null }
  if (referenced.name !== null || !isRecord(embedded)) return referenced
  return describe(isRecord(embedded['miniCompany']) ? embedded['miniCompany'] : embedded, null)
}
