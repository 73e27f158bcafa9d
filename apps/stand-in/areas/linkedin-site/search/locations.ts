/*
 * Answers the location filter's typeahead with a flight of checkboxes. The typed text picks labels
 * by their beginning, each label becomes a row, and the dropdown that refers to those rows is the
 * root. The number in a checkbox's action key is the one that the people search accepts as
 * `geoUrn`.
 */
import { z } from 'zod'
import { readBody } from '../../../http/read-body.ts'
import { places } from '../../../sample/world/places.ts'
import { locationOf, numberOf } from '../network.ts'
import { apiError, type VisitRoutes } from '../site.ts'
import { createFlight, element } from './flight.ts'

/**
 * A request has to name this action twice, in the `sduiid` parameter and as the body's
 * `requestId`.
 */
const LOCATION_ACTION = 'com.linkedin.sdui.search.filters.requests.FiltersLocationTypeaheadRequest'
/** The sample's places, and a second Paris. */
const LABELS = [...places.map(place => locationOf({ place })), 'Paris, Texas, United States']
const MAX_ROWS = 10

const TypeaheadRequest = z.object({
  requestId: z.literal(LOCATION_ACTION),
  states: z.array(z.object({ key: z.string(), value: z.unknown() })),
  requestedArguments: z.object({ payload: z.object({ keywordsField: z.object({ key: z.string() }) }) }),
})

export const locationRoutes: VisitRoutes = {
  'POST /flagship-web/rsc-action/actions/server-request': async ({ request, url }) => {
    if (url.searchParams.get('sduiid') !== LOCATION_ACTION) return apiError(400)
    const { states, requestedArguments } = await readBody(request, TypeaheadRequest)
    // The payload doesn't hold the text itself but the key of the state that does. A missing state
    // or a value that isn't a string answers 400.
    const typed = states.find(({ key }) => key === requestedArguments.payload.keywordsField.key)?.value
    if (typeof typed !== 'string') return apiError(400)

    // Like any typeahead it suggests loosely, by the first letters, and leaves the choice to the caller.
    const beginning = typed.trim().slice(0, 2).toLowerCase()
    // Typing "Paris, Te" looks for "pa", so both kinds of Paris qualify, as does any other label
    // with that start. Empty text matches everything and gives the first ten labels.
    const labels = LABELS.filter(label => label.toLowerCase().startsWith(beginning)).slice(0, MAX_ROWS)
    const flight = createFlight()
    const rows = labels.map((label, index) => flight.row(checkbox(label, index)))
    const dropdown = element('div', { componentType: 'searchFilterTypeaheadDropdown', children: rows })
    return new Response(flight.finish(dropdown), { headers: { 'content-type': 'text/x-component' } })
  },
}

const checkbox = (label: string, index: number) =>
  element('div', {
    role: 'checkbox',
    'aria-label': label,
    triggers: [{ action: { actionKey: `FILTER_ITEM_geoUrn_${numberOf(label)}_${index}` } }],
    children: label,
  })
