/*
 * Draws suggested groups as buttons, each with its name and member count, and hands the pressed
 * cluster to onTake. The label for screen readers adds that the number means people.
 */
import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import type { ReactNode } from 'react'

export interface SuggestionsProps {
  clusters: readonly GroupCluster[]
  disabled: boolean
  onTake: (cluster: GroupCluster) => void
  className?: string
  /** Follows the last suggestion. */
  children?: ReactNode
}

/**
 * With no clusters this yields false, for which React draws nothing, so the heading and the
 * children disappear as well.
 */
export const Suggestions = ({ clusters, disabled, onTake, className, children }: SuggestionsProps) =>
  clusters.length > 0 && (
    <section aria-label="Suggested" className={className}>
      <h2 className="section-label mb-2.5">Suggested</h2>
      <div className="flex flex-wrap items-center gap-2">
        {clusters.map(cluster => (
          <Button
            key={cluster.key}
            variant="secondary"
            aria-label={`${cluster.name}, ${cluster.memberCount.toLocaleString()} people`}
            disabled={disabled}
            className="max-w-full font-medium"
            onClick={() => onTake(cluster)}
          >
            <span className="truncate leading-5">{cluster.name}</span>
            <span className="text-ink-4 tabular-nums">{cluster.memberCount.toLocaleString()}</span>
          </Button>
        ))}
        {children}
      </div>
    </section>
  )
