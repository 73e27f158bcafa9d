import { LINKEDIN_MEDIA_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { basename } from 'node:path'
import type { Routes } from '../../http/routes.ts'
import type { Company } from '../../sample/world/companies.ts'
import { DAY_MS } from '../../sample/world/moments.ts'
import { drawLogo } from '../../sample/world/pictures.ts'
import { portraitOf, svgResponse } from '../pictures/portrait.ts'
import type { Member } from './network.ts'

export const MEDIA_HOST = `media.${LINKEDIN_MEDIA_DOMAIN}`
const WIDTHS = [100, 400, 200]
/** The addresses stay the same for this long, so that two sweeps in a row see no change. */
const EXPIRY_STEP_MS = 30 * DAY_MS

export const mediaRoutes: Routes = {
  'GET /dms/image/portraits/:name/:size': ({ parameters: { name = '' } }) => portraitOf(name),
  'GET /dms/image/logos/:name/:size': ({ parameters: { name = '' } }) => svgResponse(drawLogo(name)),
}

export const portraitImage = (member: Member, now: number) =>
  vectorImage(`portraits/${basename(member.portraitPath, '.svg')}`, now)

export const logoImage = (company: Company, now: number) => vectorImage(`logos/${company.handle}`, now)

/** One picture in several sizes, at addresses whose `e` says when they expire. */
function vectorImage(path: string, now: number) {
  const expiresAtS = ((Math.floor(now / EXPIRY_STEP_MS) + 3) * EXPIRY_STEP_MS) / 1000
  return {
    rootUrl: `https://${MEDIA_HOST}/dms/image/${path}/`,
    artifacts: WIDTHS.map(width => ({
      width,
      height: width,
      fileIdentifyingUrlPathSegment: `shrink_${width}_${width}?e=${expiresAtS}&v=beta`,
    })),
  }
}
