import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { MODE_LOOKS } from './mode-looks.ts'
import { MODES } from './reply-prefill.ts'
import type { Dock } from './use-reply-dock.ts'

const ChevronGlyph = SEMANTIC_ICONS['navigation.expand']

export function ModeMenu({ dock }: { dock: Dock }) {
  const { mode, layout } = dock
  const current = MODE_LOOKS[mode]
  const offered = MODES.filter(each => each !== 'reply-all' || dock.hasOthers || each === mode)
  return (
    <DropdownMenu
      open={layout.menu === 'mode'}
      onOpenChange={(isOpen, { reason }) => {
        layout.setMenu(isOpen ? 'mode' : null)
        if (reason === 'escape-key') layout.focus('start')
      }}
    >
      <DropdownMenuTrigger asChild>
        <Button variant="tertiary" size="sm" className="shrink-0 gap-1.5 px-2">
          <current.Glyph />
          {current.label}
          <ChevronGlyph className="size-3 text-ink-3" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        aria-label="Reply mode"
        aria-labelledby={undefined}
        align="start"
        side={dock.shape === 'sheet' ? 'bottom' : 'top'}
        className="min-w-48"
      >
        <DropdownMenuRadioGroup value={mode}>
          {offered.map(each => {
            const { label, Glyph } = MODE_LOOKS[each]
            return (
              <DropdownMenuRadioItem key={each} value={each} onClick={() => dock.switchMode(each)}>
                {label}
                {dock.shape !== 'sheet' && <Glyph size={16} className="ml-auto text-ink-3" />}
              </DropdownMenuRadioItem>
            )
          })}
        </DropdownMenuRadioGroup>
        {dock.isTouched && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem inset className="text-danger" onSelect={dock.discard}>
              Discard draft
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
