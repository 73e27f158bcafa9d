import { Input } from '@zenqo/ui/forms/input.tsx'
import { Label } from '@zenqo/ui/forms/label.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useId, type ComponentProps, type ReactNode } from 'react'

export interface FieldProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value'> {
  label: ReactNode
  value: string
  onChange: (value: string) => void
  /** Stands inside the input, at its end. */
  trailing?: ReactNode
}

export function Field({ label, onChange, trailing, className, ...attributes }: FieldProps) {
  const id = useId()
  return (
    <div className={cn('flex min-w-0 flex-col gap-1.5', className)}>
      <Label htmlFor={id}>{label}</Label>
      <div className="relative">
        <Input
          id={id}
          className={cn(trailing ? 'pr-24' : '')}
          onChange={event => onChange(event.target.value)}
          {...attributes}
        />
        {trailing && <div className="absolute inset-y-0 right-1 flex items-center">{trailing}</div>}
      </div>
    </div>
  )
}
