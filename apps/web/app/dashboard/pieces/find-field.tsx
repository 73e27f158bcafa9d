import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'

const SearchGlyph = SEMANTIC_ICONS['navigation.search']

export interface FindFieldProps {
  /** The accessible name. */
  label: string
  /** Default: the label. */
  placeholder?: string
  value: string
  onChange: (text: string) => void
  className?: string
}

/** Narrows the list below it. Escape empties it before it means anything else. */
export const FindField = ({ label, placeholder = label, value, onChange, className }: FindFieldProps) => (
  <div className={cn('relative flex items-center', className)}>
    <SearchGlyph aria-hidden="true" size={15} className="pointer-events-none absolute left-3 text-ink-4" />
    <Input
      type="search"
      aria-label={label}
      placeholder={placeholder}
      value={value}
      className="rounded-lg pl-9 placeholder:text-ink-4 [&::-webkit-search-cancel-button]:hidden"
      onChange={event => onChange(event.target.value)}
      onKeyDown={event => {
        if (event.key !== 'Escape' || !value) return
        event.preventDefault()
        // A dialog around the field would close.
        event.stopPropagation()
        onChange('')
      }}
    />
  </div>
)
