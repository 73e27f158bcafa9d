import type { Editor } from '@tiptap/react'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { Dialog, DialogClose, DialogContent, DialogFooter, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useSyncExternalStore } from 'react'
import { applyLink, completeHref, linkPrompt } from './link-prompt.ts'

const TITLE = 'Enter URL'

export function LinkDialog({ editor }: { editor: Editor }) {
  const prompt = useSyncExternalStore(linkPrompt.subscribe, linkPrompt.getState)
  if (prompt?.editor !== editor) return null

  function close() {
    linkPrompt.setState(null)
    editor.commands.focus()
  }

  return (
    <Dialog open onOpenChange={close}>
      <DialogContent hideCloseButton finalFocus={false} className="max-w-sm">
        <DialogTitle>{TITLE}</DialogTitle>
        <form
          className="flex flex-col gap-4"
          onSubmit={event => {
            event.preventDefault()
            applyLink(editor, completeHref(String(new FormData(event.currentTarget).get('href'))))
            close()
          }}
        >
          <Input
            name="href"
            aria-label={TITLE}
            defaultValue={prompt.href}
            // Words that were meant for the search, which has the same shortcut outside a mail.
            pattern="\s*(?:\S*|\w+:.+)\s*"
            title="An address has no spaces"
            autoComplete="off"
            spellCheck={false}
            // A pasted address replaces what is there.
            onFocus={event => event.currentTarget.select()}
          />
          <DialogFooter>
            <DialogClose asChild>
              <Button variant="tertiary">Cancel</Button>
            </DialogClose>
            <Button type="submit">Apply</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
