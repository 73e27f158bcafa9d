import { z } from 'zod'
import { getRegistry } from '../doctor-registry.ts'

const CREDENTIALS = { credentials: 'include' } as const

/** What the server has for the signed-in user. */
export type ServerSnapshot = z.infer<typeof ServerSnapshot>
const ServerSnapshot = z.object({
  userId: z.string().nullish(),
  workspaceId: z.string().nullish(),
  tables: z.record(z.string(), z.object({ count: z.number().nullable(), headWatermark: z.unknown() })),
})
const SyncHealth = z.object({ horizonLagSeconds: z.number() })

export const fetchSnapshot = async () => readJson('/api/diagnostics/snapshot', ServerSnapshot)

/** Notes how far the server's changes lag behind. */
export async function stampHorizonLag(): Promise<void> {
  const health = await readJson('/api/sync/health', SyncHealth)
  if (health) getRegistry().syncEngine.horizonLagSeconds = health.horizonLagSeconds
}

/** Null when the server can't say. */
async function readJson<T>(path: string, schema: z.ZodType<T>): Promise<T | null> {
  try {
    const response = await fetch(path, CREDENTIALS)
    return response.ok ? (schema.safeParse(await response.json()).data ?? null) : null
  } catch {
    return null
  }
}
