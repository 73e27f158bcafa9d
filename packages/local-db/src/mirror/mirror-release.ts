import { generateReplicatedSchema, type MirrorSchema } from '../schema/mirror-schema.ts'
import pinned from './pinned-catalogs.json' with { type: 'json' }
import { RETIREMENTS, type Retirement } from './upgrade/retirements.ts'

/** The mirror as one version of the client has it, and what that version knows of older ones. */
export interface MirrorRelease {
  version: number
  schema: MirrorSchema
  /** By version: the digest of the tables that a store of it has. */
  digests: Readonly<Record<number, string>>
  retirements: readonly Retirement[]
}

// `npm run pin-mirror` writes these after a declaration has changed.
const versions: readonly (Retirement & { digest: string })[] = pinned.mirror
export const LOCAL_MIRROR_VERSION = versions.at(-1)!.version
export const INTERNAL_CATALOG_DIGEST = pinned.internal.digest

/** Made as the page loads, while the engine still starts. */
export const CURRENT_RELEASE: MirrorRelease = {
  version: LOCAL_MIRROR_VERSION,
  schema: generateReplicatedSchema(),
  digests: Object.fromEntries(versions.map(({ version, digest }) => [version, digest])),
  retirements: [...RETIREMENTS, ...versions],
}
