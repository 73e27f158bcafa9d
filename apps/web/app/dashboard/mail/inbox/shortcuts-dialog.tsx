import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { KeyCap } from '../../pieces/key-cap.tsx'

const COPY = {
  title: 'Mail shortcuts',
  description: 'Use these keys while viewing mail. Typing fields keep their normal keys.',
}
const SHORTCUTS = [
  ['↑ / k', 'Previous message'],
  ['↓ / j', 'Next message'],
  ['Enter', 'Open message'],
  ['Escape', 'Back to messages'],
  ['e', 'Archive'],
  ['#', 'Trash'],
  ['u', 'Mark read or unread'],
  ['s', 'Star or unstar'],
  ['x', 'Select'],
  ['c / ⌘N', 'Compose'],
  ['/ / ⌘K', 'Search'],
  ['?', 'Keyboard shortcuts'],
] as const

export const ShortcutsDialog = ({ open, onClose }: { open: boolean; onClose: () => void }) => (
  <Dialog open={open} onOpenChange={next => next || onClose()}>
    <DialogContent className="max-w-sm">
      <DialogHeader>
        <DialogTitle>{COPY.title}</DialogTitle>
        <DialogDescription>{COPY.description}</DialogDescription>
      </DialogHeader>
      <dl>
        {SHORTCUTS.map(([keys, label]) => (
          <div key={keys} className="flex h-8 items-center justify-between">
            <dt className="type-secondary text-ink-2">{label}</dt>
            <dd className="flex">
              <KeyCap>{keys}</KeyCap>
            </dd>
          </div>
        ))}
      </dl>
    </DialogContent>
  </Dialog>
)
