/*
 * Checks the settings that the page is built with and gives them a type. The type is inferred from
 * the schema, and the parser hands back what the schema made of the raw input, so the two can't
 * drift apart. Bad input ends in a list of issues on the console and then an exception.
 */
import { z } from 'zod'

/** What the page is built with. Every value is public. */
export const clientSchema = z.object({
  VITE_ZENQO_AUTH_URL: z.url(),
  VITE_ZENQO_AUTH_PUBLISHABLE_KEY: z.string().min(1),
  VITE_ZENQO_SITE_URL: z.url().default('http://localhost:3000'),
  VITE_ZENQO_ANALYTICS_HOST: z.url().default('https://eu.i.posthog.com'),
  VITE_ZENQO_ANALYTICS_KEY: z.string().optional(),
  VITE_ZENQO_MONITORING_APPLICATION_ID: z.string().optional(),
  VITE_ZENQO_MONITORING_CLIENT_TOKEN: z.string().optional(),
  VITE_ZENQO_MONITORING_SITE: z.string().default('datadoghq.eu'),
  VITE_ZENQO_MAPKIT_SCRIPT_URL: z.url().optional(),
  VITE_ZENQO_MAPKIT_SCRIPT_INTEGRITY: z
    .string()
    .regex(/^sha(256|384|512)-[A-Za-z\d+/]+=*$/)
    .optional(),
  VITE_ZENQO_BILLING_ENABLED: z.enum(['true', 'false']).default('false'),
})
export type ClientEnv = z.infer<typeof clientSchema>

/**
 * One line for each issue. An issue about the input as a whole has an empty path and shows as
 * (root).
 */
export const formatSchemaIssues = ({ issues }: z.ZodError): string =>
  issues.map(({ path, message }) => `  • ${path.join('.') || '(root)'}: ${message}`).join('\n')

/** Throws after logging what is wrong: a page with bad settings must not start. */
export function parseClientEnv(rawClient: unknown): Readonly<ClientEnv> {
  const result = clientSchema.safeParse(rawClient)
  // This is the schema's output, not the raw input: defaults are filled in, and keys that the
  // schema doesn't name are dropped.
  if (result.success) return result.data
  console.error(
    `\n[env] Client environment validation failed:\n${formatSchemaIssues(result.error)}\n\nCheck apps/web/.env.local against apps/web/.env.example.\n`,
  )
  throw new Error('Invalid client environment.')
}
