/*
 * Shows the dialog that starts a group: from a written description, from a suggested cluster or by
 * picking people. useCreateFlow holds the state and the actions, and the components here wire them
 * to fields and buttons. With a group given, the same dialog fills that one and shows no
 * suggestions. Picking people closes the dialog and opens AddPeopleSheet, which reports back
 * through closePicker.
 */
import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { PlainTextarea } from '@zenqo/ui/forms/plain-textarea.tsx'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { ErrorLine } from '../list/error-line.tsx'
import { AddPeopleSheet } from '../picker/add-people-sheet.tsx'
import { fitField } from './fit-field.ts'
import { Suggestions } from './suggestions.tsx'
import { useCreateFlow } from './use-create-flow.ts'
import type { TargetGroup } from './use-group-creation.ts'

const SendGlyph = SEMANTIC_ICONS['action.submit']
/**
 * The browser stops typing and pasting at this length; a description set by code is not cut.
 */
const DESCRIPTION_MAX_CHARS = 2000
const MAX_SUGGESTIONS = 3

export interface CreateGroupDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Asks Qiro to fill this group instead of creating one. */
  group?: TargetGroup
  clusters?: readonly GroupCluster[]
  initialInstruction?: string
}

export function CreateGroupDialog(props: CreateGroupDialogProps) {
  const { open, onOpenChange, group, clusters, initialInstruction = '' } = props
  // group becomes existing, which makes send and pickPeople use it as it is and create nothing.
  // initialInstruction shows until the user has typed something of their own.
  const flow = useCreateFlow({ open, close: () => onOpenChange(false), existing: group, initialInstruction })
  // The sheet stands beside the dialog, not inside it, because the flow closes the dialog before
  // it sets picking.
  const { picking } = flow
  return (
    <>
      <Dialog open={open} onOpenChange={onOpenChange}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{group ? 'Ask Qiro to fill it.' : 'New group'}</DialogTitle>
          </DialogHeader>
          <div className="flex flex-col gap-2">
            <DescriptionForm {...flow} />
            <DialogDescription>Qiro finds who fits and shows why.</DialogDescription>
          </div>
          {!group && clusters && (
            <Suggestions clusters={clusters.slice(0, MAX_SUGGESTIONS)} disabled={flow.busy} onTake={flow.take} />
          )}
          <ErrorLine error={flow.error} />
          <Button
            variant="tertiary"
            size="sm"
            disabled={flow.busy}
            className="-ml-2.5 self-start"
            onClick={onSingleClick(flow.pickPeople)}
          >
            Pick people myself
          </Button>
        </DialogContent>
      </Dialog>
      {picking && (
        <AddPeopleSheet
          open
          onOpenChange={flow.closePicker}
          groupId={picking.id}
          groupName={picking.name}
          memberCount={picking.memberCount}
          memberLimit={picking.memberLimit}
        />
      )}
    </>
  )
}

function DescriptionForm({ description, setDescription, canSend, send }: ReturnType<typeof useCreateFlow>) {
  const field = useRef<HTMLTextAreaElement>(null)
  // Without a dependency list this runs after each render and before the paint, so the height also
  // follows text that was not typed just now, such as an initial instruction.
  useLayoutEffect(() => fitField(field.current))
  // What was left here last time gives way to another group's description.
  useLayoutEffect(() => field.current?.select(), [])

  function sendOnEnter(event: KeyboardEvent) {
    // Shift+Enter makes a new line, and Enter during composition confirms the input method's text.
    // Neither may send.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Keeps the Enter from also adding a line break.
    event.preventDefault()
    send()
  }

  return (
    <form
      className="flex items-end gap-3 rounded-lg border border-hairline-strong bg-surface-0 py-2 pr-2 pl-3.5 transition-colors focus-within:border-focus-border"
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        send()
      }}
    >
      <PlainTextarea
        ref={field}
        rows={1}
        aria-label="Describe the group"
        placeholder="Who do you need?"
        maxLength={DESCRIPTION_MAX_CHARS}
        value={description}
        className="my-[5.5px] min-w-0 flex-1 resize-none bg-transparent text-[14px] leading-[21px] outline-none placeholder:text-ink-4"
        onChange={event => setDescription(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      <Button type="submit" size="icon" aria-label="Send to Qiro" disabled={!canSend} className="size-8">
        <SendGlyph />
      </Button>
    </form>
  )
}
