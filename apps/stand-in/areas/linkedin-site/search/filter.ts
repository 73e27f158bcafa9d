/*
 * Finds the members that fit a people search. Each query parameter becomes a predicate, and a
 * member must pass all of them; one whose parameter is missing lets everybody through. The
 * candidates are the owner's connections followed by the strangers, or a smaller set when the
 * search goes through one connection.
 */
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { locationOf, type Member, type Network, numberOf } from '../network.ts'

/**
 * Indexed by `degree`: first is `F`, second `S`, third `O`. The owner, at 0, has no code.
 */
const NETWORK_CODES = ['', 'F', 'S', 'O']

/** Everybody who fits all the filters of a search's query. */
export function searchMembers(query: URLSearchParams, network: Network): Member[] {
  const listOf = (name: string) => parseJsonAs(z.array(z.string()), query.get(name))
  const facet = (name: string, valuesOf: (member: Member) => (string | number | undefined)[]) => {
    // One shared value is enough within a facet. Values are compared as strings, since the query's
    // lists hold strings.
    const wanted = listOf(name)
    return (member: Member) => !wanted || valuesOf(member).some(value => wanted.includes(String(value)))
  }
  const words = (name: string, textOf: (member: Member) => string) => {
    // Quotes only separate words: `"port manager"` asks for `port` and `manager` anywhere in the
    // text, in any order, also inside longer words.
    const wanted = (query.get(name) ?? '').toLowerCase().match(/[^\s"]+/g) ?? []
    return (member: Member) => wanted.every(word => textOf(member).toLowerCase().includes(word))
  }
  const companyIds = new Map(network.companies.map(({ name, linkedinId }) => [name, linkedinId]))
  const [connectorId] = listOf('connectionOf') ?? []

  const filters = [
    facet('network', member => [NETWORK_CODES[member.degree]]),
    facet('geoUrn', member => [numberOf(locationOf(member))]),
    facet('currentCompany', member => [member.company.linkedinId]),
    facet('pastCompany', ({ career }) => career.roles.slice(1).map(role => companyIds.get(role.companyName))),
    facet('schoolFilter', ({ career }) => career.schools.map(school => numberOf(school.schoolName))),
    words('title', member => member.career.title),
    words('keywords', member =>
      [member.name, member.career.headline, locationOf(member), ...member.career.skills].join(' '),
    ),
  ]
  const members = connectorId ? connectionsOf(connectorId, network) : [...network.connections, ...network.strangers]
  return members.filter(member => filters.every(fits => fits(member)))
}

/** As far as the owner may see them: the shared ones, and the strangers whom this member could introduce. */
function connectionsOf(memberId: string, network: Network): Member[] {
  const connector = network.find(memberId)
  if (!connector) return []
  // Mutuals come from the circle alone, so a connector outside it adds no strangers.
  const strangers = network.strangers.filter(stranger => network.mutualsOf(stranger).includes(connector))
  return [...network.mutualsOf(connector), ...strangers]
}
