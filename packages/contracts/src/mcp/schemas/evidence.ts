import { choice, list, object, pageSchema, reference, text, timestamp } from './blocks.ts'

export const evidenceSourceSchema = object(
  {
    kind: choice('calendar', 'contact', 'derived', 'held_email', 'linkedin_held', 'linkedin_public', 'note'),
    label: text(200),
    observedAt: timestamp,
  },
  { reference },
)

export const MCP_EVIDENCE_FACT_SCHEMA = object({
  factRef: reference,
  subject: text(240),
  claim: text(2000),
  observedAt: timestamp,
  sources: list(evidenceSourceSchema, 8, 1),
})

export const evidenceReadOutputSchema = object({
  summary: text(4000),
  facts: list(MCP_EVIDENCE_FACT_SCHEMA, 100),
  page: pageSchema,
})
