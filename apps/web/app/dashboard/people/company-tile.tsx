import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { portraitRadius } from '@zenqo/ui/people/portrait-geometry.ts'
import { useState } from 'react'

const OrganizationGlyph = SEMANTIC_ICONS['status.organization']

/** A company's logo on white, or an icon when there is none or it fails to load. */
export function CompanyTile({ size, logoUrl }: { size: number; logoUrl: string | null }) {
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  return (
    <span
      aria-hidden="true"
      className="grid shrink-0 place-items-center overflow-hidden bg-surface-2 text-ink-3"
      style={{ width: size, height: size, borderRadius: portraitRadius(size) }}
    >
      {logoUrl && logoUrl !== failedUrl ? (
        <img src={logoUrl} alt="" className="size-full bg-white object-cover" onError={() => setFailedUrl(logoUrl)} />
      ) : (
        <OrganizationGlyph size={Math.round(size * 0.45)} />
      )}
    </span>
  )
}
