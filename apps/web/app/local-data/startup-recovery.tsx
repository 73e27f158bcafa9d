import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useRef } from 'react'
import { ABOVE_THE_VEIL } from './covering-alert.tsx'
import { Disclosure } from './disclosure.tsx'
import { reloadPage } from './reload-page.ts'

const COPY = {
  title: 'Still opening your workspace',
  online: 'Zenqo is taking longer than expected. You can keep this page open or reload to try again.',
  offline: 'You are offline. Zenqo opens once it is connected again.',
  keeps: 'Reloading keeps the information already saved on this device.',
  more: 'If reloading does not help',
  otherWindows: 'Save your work in any other Zenqo tabs or windows, then close them and reload this page.',
  reload: 'Reload Zenqo',
}

/** Stays until the start-up is over: nothing closes it. */
export function StartupRecovery({ online }: { online: boolean }) {
  const reload = useRef<HTMLButtonElement>(null)
  return (
    <Dialog open>
      <DialogContent hideCloseButton initialFocus={reload} className="max-w-md" style={{ zIndex: ABOVE_THE_VEIL }}>
        <DialogHeader className="pr-0">
          <DialogTitle>{COPY.title}</DialogTitle>
          <DialogDescription>{online ? COPY.online : COPY.offline}</DialogDescription>
        </DialogHeader>
        <p className="type-secondary text-ink-3">{COPY.keeps}</p>
        <Disclosure summary={COPY.more}>{COPY.otherWindows}</Disclosure>
        <Button ref={reload} className="self-end" onClick={reloadPage}>
          {COPY.reload}
        </Button>
      </DialogContent>
    </Dialog>
  )
}
