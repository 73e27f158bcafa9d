// The smallest flights that a people search accepts.

export const element = (type: string, props: object) => ['$', type, null, props]
export const view = (viewName: string) => ({ viewTrackingSpecs: { viewName } })

export const link = (url: unknown, profileId?: string, actionType = 'viewSearchEntity') => ({
  tracking: { actionType },
  actions: [{ value: { content: { url: { url } }, requestedArguments: { payload: { profileId } } } }],
})

/** `parts` follow the title; `props` replace the card's own. */
export function card(
  publicId: string,
  {
    memberId,
    degree = '2nd',
    parts = [],
    props,
  }: { memberId?: string; degree?: string; parts?: unknown[]; props?: object } = {},
) {
  const name = element('a', { action: link(`/in/${publicId}`, memberId), children: publicId.toUpperCase() })
  const title = element('div', { ...view('search-result-lockup-title'), children: [name, ` • ${degree}`] })
  return element('div', {
    ...view('people-search-result'),
    children: element('div', { children: [title, ...parts] }),
    ...props,
  })
}

export const flightOf = (...rows: unknown[]) =>
  rows.map((row, id) => `${id.toString(16)}:${JSON.stringify(row)}`).join('\n')

export const pageOf = (...rows: unknown[]) =>
  `<script>window.__como_rehydration__ = ${JSON.stringify([flightOf(...rows)])}</script>`

export function filterBar(subjectId: string, payload: object = {}, naming: object = {}) {
  const requestedArguments = {
    $type: 'proto.sdui.actions.requests.RequestedArguments',
    payload: {
      keywords: '',
      origin: 'SHARED_CONNECTIONS_CANNED_SEARCH',
      network: '["F"]',
      connectionOf: `["${subjectId}"]`,
      vertical: 'People',
      navOnly: false,
      ...payload,
    },
  }
  const asyncContent = { $type: 'proto.sdui.actions.core.AsyncComponentRequest', requestedArguments }
  const value = {
    componentKey: 'SearchResults_SearchResultsFilterBar',
    content: { $case: 'asyncContent', asyncContent },
    ...naming,
  }
  return { onAppear: { actions: [{ $type: 'proto.sdui.actions.core.ReplaceComponent', value }] } }
}
