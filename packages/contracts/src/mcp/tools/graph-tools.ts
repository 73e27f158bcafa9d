/*
 * Declares the tools that connect an assistant and read the held graph. The list comes from a
 * function because the caller supplies the schema of a fact, which the search and path outputs
 * both embed.
 */
import { integer, object, reference, type JsonSchema } from '../schemas/blocks.ts'
import {
  connectOutputSchema,
  graphSearchOutputSchema,
  MCP_GRAPH_SEARCH_INPUT_SCHEMA,
  relationshipPathsOutputSchema,
} from '../schemas/graph.ts'
import { defineTool, reads, writes } from './tool.ts'

/**
 * Each call builds new definitions, and `connect_zenqo` does not use `fact`. That tool lists no
 * scopes, as it is the one to call before access is approved, and it uses `writes`, so it is not
 * marked read-only. `maxPaths` spreads the integer schema to add a default beside its range: 1 to
 * 3 are valid, and 3 is declared for a call that leaves it out.
 */
export const createProfessionalGraphTools = (fact: JsonSchema) => [
  defineTool({
    name: 'connect_zenqo',
    description:
      'Check access once. If approval is needed, returns the stable approval link for this assistant session; after approval, reports the permitted coverage. Never starts an import.',
    category: 'read',
    scopes: [],
    rateLimitClass: 'status_poll',
    annotations: writes('Connect Zenqo'),
    inputSchema: object({}),
    outputSchema: connectOutputSchema,
  }),
  defineTool({
    name: 'who_do_i_know_v2',
    description:
      'Find people in the user’s permitted held graph. Filters combine by AND across fields and by OR within a field, and an unknown fact never satisfies one. Industry is the sourced industry of the current employer. Relationship windows need the signals scope.',
    category: 'read',
    scopes: ['read:people'],
    rateLimitClass: 'read_standard',
    annotations: reads('Professional graph'),
    inputSchema: MCP_GRAPH_SEARCH_INPUT_SCHEMA,
    outputSchema: graphSearchOutputSchema(fact),
  }),
  defineTool({
    name: 'get_relationship_paths',
    description:
      'Explain up to three held routes to a person, each of at most two edges with evidence for both legs. An affiliation is a possible approach, not closeness. Starts no live discovery.',
    category: 'read',
    scopes: ['read:people', 'read:signals'],
    rateLimitClass: 'read_context',
    annotations: reads('Professional graph'),
    inputSchema: object({ personRef: reference }, { maxPaths: { ...integer(1, 3), default: 3 } }),
    outputSchema: relationshipPathsOutputSchema(fact),
  }),
]
