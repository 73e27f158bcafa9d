import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { ATTACH_BUTTON, ATTACH_OPTIONS } from './attach-options.ts'
import { ComposerButton } from './composer-button.tsx'

/** Mounted by the first press of the attach button, so it begins open. */
export function AttachMenu({ side, onChoose }: { side: 'top' | 'bottom'; onChoose: (accept: string) => void }) {
  return (
    <DropdownMenu defaultOpen modal={false}>
      <DropdownMenuTrigger asChild>
        <ComposerButton {...ATTACH_BUTTON} />
      </DropdownMenuTrigger>
      <DropdownMenuContent side={side} align="start" sideOffset={8} className="rounded-lg">
        {ATTACH_OPTIONS.map(({ title, subline, icon: Icon, accept }) => (
          <DropdownMenuItem key={title} className="gap-3 rounded-md py-2 pr-4 pl-2.5" onSelect={() => onChoose(accept)}>
            <Icon aria-hidden="true" size={18} className="text-ink-3" />
            <span className="flex flex-col">
              <span className="type-row">{title}</span>
              <span className="type-caption text-ink-3">{subline}</span>
            </span>
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
