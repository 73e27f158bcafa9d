/*
 * Passes the orb an arrow drawn as SVG, as the sprite for its gravity.
 */
import { ThinkingOrb } from '../../../src/orb/thinking-orb.tsx'

const ARROW =
  '<svg xmlns="http://www.w3.org/2000/svg" width="18" height="26"><path d="M2 1v19l5-4 3 7 3-1-3-7h6Z" fill="black" stroke="white" stroke-width="1.5" stroke-linejoin="round"/></svg>'
/**
 * Encoding keeps the SVG's quotes and angle brackets from breaking the data URL. Width and height
 * repeat those in ARROW and have to change with them.
 */
const POINTER = { src: `data:image/svg+xml,${encodeURIComponent(ARROW)}`, width: 18, height: 26, hotX: 1, hotY: 1 }

/** Move the mouse near the orb. */
export const PullsAtThePointer = () => (
  <div className="flex justify-center py-16">
    <ThinkingOrb state="breathing" gravity={{ sprite: POINTER }} />
  </div>
)
