import type { MatchedParams } from '../../navigation/router.ts'

type Segment =
  | { kind: 'static'; value: string }
  /** Takes one piece of the path. */
  | { kind: 'parameter'; name: string }
  /** Takes all that remain. */
  | { kind: 'catch-all'; name: string; optional: boolean }

interface Route<Page> {
  segments: readonly Segment[]
  Component: Page
}

export interface Match<Page> {
  Component: Page
  params: MatchedParams
}

/**
 * Takes pages by their paths below "/dashboard", such as "files/[id]" or "settings/[[...slug]]". The more a path says
 * exactly, the earlier it is tried.
 */
export const buildRouteTable = <Page>(pages: Readonly<Record<string, Page>>): readonly Route<Page>[] =>
  Object.entries(pages)
    .map(([path, Component]) => ({ segments: path.split('/').map(parseSegment), Component }))
    .sort((a, b) => compareSpecificity(a.segments, b.segments))

function parseSegment(text: string): Segment {
  const [, optional, name] = /^(\[?)\[\.\.\.([^\]]+)\]\]?$/.exec(text) ?? []
  if (name) return { kind: 'catch-all', name, optional: optional !== '' }
  const [, parameter] = /^\[([^\]]+)\]$/.exec(text) ?? []
  return parameter ? { kind: 'parameter', name: parameter } : { kind: 'static', value: text }
}

function compareSpecificity(a: readonly Segment[], b: readonly Segment[]): number {
  const count = (segments: readonly Segment[], kind: Segment['kind']) =>
    segments.filter(segment => segment.kind === kind).length
  return count(b, 'static') - count(a, 'static') || count(a, 'catch-all') - count(b, 'catch-all') || b.length - a.length
}

export function matchRoute<Page>(table: readonly Route<Page>[], pieces: readonly string[]): Match<Page> | null {
  for (const { segments, Component } of table) {
    const params = matchSegments(segments, pieces)
    if (params) return { Component, params }
  }
  return null
}

function matchSegments(segments: readonly Segment[], pieces: readonly string[]): MatchedParams | null {
  const params: Record<string, string | readonly string[]> = {}
  for (const [place, segment] of segments.entries()) {
    const piece = pieces[place]
    if (segment.kind === 'catch-all') {
      if (piece !== undefined) params[segment.name] = pieces.slice(place)
      return piece !== undefined || segment.optional ? params : null
    }
    if (piece === undefined || (segment.kind === 'static' && segment.value !== piece)) return null
    if (segment.kind === 'parameter') params[segment.name] = piece
  }
  return pieces.length === segments.length ? params : null
}
