/*
 * Fills the vault with three signed-in sites, each row keyed by its origin because the sign-out
 * route looks sites up that way.
 */
import { defineSample } from '../../sample/world/world.ts'
import { vaultSites } from './sites.ts'

const SITES = {
  'https://northline-rail.example': 'Northline Rail',
  'https://tablefor.example': 'Tablefor',
  'https://harbourstay.example': 'Harbourstay Hotels',
}

export default defineSample(() => [
  vaultSites.rows(Object.entries(SITES).map(([origin, label]) => [origin, { origin, label, state: 'signed_in' }])),
])
