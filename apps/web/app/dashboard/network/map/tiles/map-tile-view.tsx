import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { memo } from 'react'
import type { Lens } from '../view/lens.ts'
import { FACE_PX } from './marker-box.ts'
import { type MapTile, tileParts } from './tiles.ts'

export const MapTileView = memo(({ tile, lens }: { tile: MapTile; lens: Lens }) => {
  const { badge, caption } = tileParts(tile, lens)
  return (
    <>
      <div className="zenqo-map-faces">
        {tile.faces.map(({ id, fullName, photoUrl }) => (
          <PersonAvatar key={id} name={fullName} seed={id} src={photoUrl} pixels={FACE_PX} className="zenqo-map-face" />
        ))}
        {badge && <span className="zenqo-map-count">{badge}</span>}
      </div>
      {caption && <span className="zenqo-map-caption">{caption}</span>}
    </>
  )
})
