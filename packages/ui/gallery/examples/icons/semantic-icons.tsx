/*
 * Draws one grid cell per key of SEMANTIC_ICONS.
 */
import { SEMANTIC_ICONS, semanticIcon } from '../../../src/icons/semantic-icons.ts'

export const Registry = () => (
  <ul className="grid grid-cols-4 gap-x-4 gap-y-3">
    {Object.keys(SEMANTIC_ICONS).map(name => {
      // The capital lets JSX take it as a component; where no icon is found, the name stands
      // alone.
      const Icon = semanticIcon(name)
      return (
        <li key={name} className="flex min-w-0 items-center gap-2 text-2xs text-ink-3">
          {Icon && <Icon size={18} className="shrink-0 text-ink-1" />}
          <span className="truncate">{name}</span>
        </li>
      )
    })}
  </ul>
)
