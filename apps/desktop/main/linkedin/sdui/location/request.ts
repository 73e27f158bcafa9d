import { randomBytes, randomUUID } from 'node:crypto'

const GEO_FILTER_KEY = 'SEARCH_FILTER_geoUrn'
const MEMORY_NAMESPACE = 'MemoryNamespace'

export const mintParentSpanId = () => randomBytes(8).toString('base64')

export function buildLocationTypeaheadUrl(parentSpanId: string, endpoint: string, sduiid: string): string {
  return `${endpoint}?${new URLSearchParams({ sduiid, parentSpanId })}`
}

/** What LinkedIn's own page sends while the user types into the location filter. */
export function buildLocationTypeaheadBody(query: string, sduiid: string): string {
  const inputKey = `auto-binding-${randomUUID()}`
  const requestedArguments = {
    $type: 'proto.sdui.actions.requests.RequestedArguments',
    requestedStateKeys: [inputKey, GEO_FILTER_KEY].map(id => ({ key: { value: { $case: 'id', id } } })),
    payload: {
      keywordsField: { key: inputKey, namespace: MEMORY_NAMESPACE },
      resultsContainerRef: `SearchResults_auto-component-${randomUUID()}`,
      collectionRef: `auto-component-${randomUUID()}`,
      selectedItemsField: { key: GEO_FILTER_KEY, namespace: MEMORY_NAMESPACE },
      itemRenderType: 'CheckBox',
      filterGroupKey: 'geoUrn',
      namespace: `SearchResults_${randomUUID()}`,
      shouldResultsContainerMatchInputWidth: true,
      limitGeoTypes: true,
    },
    requestMetadata: { $type: 'proto.sdui.common.RequestMetadata' },
  }
  const states = [stateOf(inputKey, query, 'stringValue'), stateOf(GEO_FILTER_KEY, [], 'stringListValue')]
  return JSON.stringify({
    requestId: sduiid,
    serverRequest: { requestId: sduiid, requestedArguments, isApfcEnabled: false, isStreaming: false, rumPageKey: '' },
    states,
    requestedArguments: {
      ...requestedArguments,
      states,
      screenId: 'com.linkedin.sdui.flagshipnav.search.SearchResults',
      knownTemplateIds: [],
    },
  })
}

const stateOf = (key: string, value: string | string[], originalProtoCase: string) => ({
  key,
  namespace: MEMORY_NAMESPACE,
  value,
  originalProtoCase,
  protoKey: { $type: 'proto.sdui.Key', value: { $case: 'id', id: key } },
})
