import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { DialogActionPair } from '@zenqo/ui/buttons/dialog-action-pair.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { returnFocus } from '@zenqo/ui/layers/return-focus.ts'
import { MentionInput, type MentionInputProps } from '@zenqo/ui/mentions/mention-input.tsx'
import { type ReactNode, useState } from 'react'

export interface ComposerBoxProps {
  input: Omit<MentionInputProps, 'onSubmit' | 'onEscape' | 'submitOnEnter' | 'disabled'>
  labels: { save: string; discard: string; discardQuestion: string }
  busy: boolean
  isBlank: boolean
  /** Whether discarding would lose something, and so needs a confirmation. */
  isDirty: boolean
  /** Shows the buttons also while the text is blank. */
  isClosable: boolean
  onSave: () => void
  onDiscard: () => void
  /** Shown left of the buttons. */
  children?: ReactNode
}

/** The box in which a note or a reminder is written. Command+Enter saves, Escape discards. */
export function ComposerBox(props: ComposerBoxProps) {
  const { input, labels, busy, isBlank, isDirty, isClosable, onSave, onDiscard, children } = props
  const [isAsking, setAsking] = useState(false)
  // The input goes with the focus.
  useLifetimeEffect(() => () => returnFocus(), [])
  function requestDiscard() {
    if (isDirty) setAsking(true)
    else onDiscard()
  }
  return (
    <>
      <div
        data-composer=""
        className="flex flex-col gap-1.5 rounded-lg border border-hairline-strong bg-surface-0 px-3.5 py-3 transition-colors focus-within:border-focus-border"
      >
        <MentionInput {...input} submitOnEnter={false} disabled={busy} onSubmit={onSave} onEscape={requestDiscard} />
        {(!isBlank || busy || isClosable) && (
          <div className="-mr-2 -mb-1.5 flex items-center gap-2">
            <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1.5">{children}</div>
            <DialogActionPair
              cancelLabel={labels.discard}
              confirmLabel={labels.save}
              disabled={isBlank}
              pending={busy}
              onCancel={requestDiscard}
              onConfirm={onSave}
            />
          </div>
        )}
      </div>
      <ConfirmDialog
        open={isAsking}
        danger
        title={labels.discardQuestion}
        confirmLabel="Discard"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          onDiscard()
        }}
      />
    </>
  )
}
