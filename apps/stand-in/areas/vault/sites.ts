import type { VaultSite } from '@zenqo/contracts/settings/vault.ts'
import { defineRecords } from '../../records/records.ts'

/** By origin. */
export const vaultSites = defineRecords<VaultSite>('vault.sites')
