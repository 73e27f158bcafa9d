import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'

const ExpandGlyph = SEMANTIC_ICONS['navigation.expand']

export const FoldRow = ({ label, onReveal }: { label: string; onReveal: () => void }) => (
  <div data-thread-row="fold" className="border-t border-hairline py-1">
    <button
      type="button"
      onClick={onReveal}
      className={cn(
        'type-secondary -mx-3 flex h-10 w-[calc(100%+24px)] cursor-pointer items-center gap-3 rounded-[12px] px-3 text-ink-3 transition-colors hover:bg-surface-2 hover:text-ink-1',
        focusRing,
      )}
    >
      <span className="flex w-8 justify-center">
        <ExpandGlyph size={16} />
      </span>
      {label}
    </button>
  </div>
)
