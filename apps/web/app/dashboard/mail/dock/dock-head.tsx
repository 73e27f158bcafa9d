import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState } from 'react'
import { RecipientMultiSelect } from '../../compose/recipients/recipient-multi-select.tsx'
import { type ComposeCore, hasTypedName } from '../../compose/core/use-compose-core.ts'
import { ModeMenu } from './mode-menu.tsx'
import { recipientsSummary } from './reply-prefill.ts'
import type { Dock } from './use-reply-dock.ts'

const MinimizeGlyph = SEMANTIC_ICONS['navigation.expand']
const EnlargeGlyph = SEMANTIC_ICONS['action.maximize']
const RestoreGlyph = SEMANTIC_ICONS['action.minimize']
const COPY = {
  addPeople: 'Add people',
  editRecipients: 'Edit recipients',
  enlarge: 'Open in a bigger window',
}

interface FieldProps {
  core: ComposeCore
  layout: 'inline' | 'row'
}

const showsCc = (core: ComposeCore) =>
  core.showCcBcc || core.cc.length > 0 || core.bcc.length > 0 || hasTypedName(core, 'cc', 'bcc')

function ToField({ dock, layout }: { dock: Dock; layout: FieldProps['layout'] }) {
  const { core } = dock
  function addCopies() {
    core.setShowCcBcc(true)
    dock.layout.focus('cc')
  }
  return (
    <RecipientMultiSelect
      layout={layout}
      label="To"
      placeholder={COPY.addPeople}
      value={core.to}
      onChange={core.setTo}
      {...core.typedIn('to')}
      trailing={
        !showsCc(core) && (
          <Button variant="tertiary" size="sm" className="px-2" onClick={addCopies}>
            Cc/Bcc
          </Button>
        )
      }
    />
  )
}

const CopyFields = ({ core, layout }: FieldProps) =>
  showsCc(core) && (
    <>
      <RecipientMultiSelect
        layout={layout}
        label="Cc"
        placeholder=""
        value={core.cc}
        onChange={core.setCc}
        {...core.typedIn('cc')}
      />
      <RecipientMultiSelect
        layout={layout}
        label="Bcc"
        placeholder=""
        value={core.bcc}
        onChange={core.setBcc}
        {...core.typedIn('bcc')}
      />
    </>
  )

export interface DockHeadProps {
  dock: Dock
  /** Whether recipient fields stand in place of their summary. */
  isEditing: boolean
  onEdit: () => void
}

export function DockHead({ dock, isEditing: wantsFields, onEdit }: DockHeadProps) {
  const { core, layout } = dock
  // The summary would hide a typed name that is no recipient yet. Once it is one, the cursor is still in the fields.
  const [hadNames, setHadNames] = useState(false)
  if (!hadNames && hasTypedName(core, 'to', 'cc', 'bcc')) setHadNames(true)
  const isEditing = wantsFields || hadNames
  return (
    <div inert={dock.isCleared} className="px-2 pt-2">
      <div className="flex items-start gap-1">
        <ModeMenu dock={dock} />
        <div className="min-w-0 flex-1">
          {isEditing ? (
            <ToField dock={dock} layout="inline" />
          ) : (
            <button
              type="button"
              title={COPY.editRecipients}
              onClick={onEdit}
              className={cn(
                'type-secondary block h-7 max-w-full cursor-pointer truncate rounded-md px-1.5 text-ink-3 hover:bg-surface-2 hover:text-ink-1',
                focusRing,
              )}
            >
              {recipientsSummary(core.to, core.cc, core.bcc) || COPY.addPeople}
            </button>
          )}
        </div>
        <IconButton size="sm" aria-label="Minimize" title="Minimize (Esc)" onClick={layout.minimize}>
          <MinimizeGlyph />
        </IconButton>
        <IconButton size="sm" aria-label={COPY.enlarge} title={COPY.enlarge} onClick={layout.toggleSheet}>
          <EnlargeGlyph />
        </IconButton>
      </div>
      {isEditing && (
        <div className="grid grid-cols-2 gap-3 px-2">
          <CopyFields core={core} layout="inline" />
        </div>
      )}
    </div>
  )
}

/** Only the sheet lets the subject be edited. */
export function SheetHead({ dock }: { dock: Dock }) {
  const { core } = dock
  return (
    <div>
      <div className="flex h-12 items-center gap-2 border-b border-hairline px-2">
        <ModeMenu dock={dock} />
        <p className="type-secondary min-w-0 flex-1 truncate text-ink-3">{core.subject}</p>
        <IconButton size="sm" aria-label="Restore" title="Restore (Esc)" onClick={dock.layout.toggleSheet}>
          <RestoreGlyph />
        </IconButton>
      </div>
      <ToField dock={dock} layout="row" />
      <CopyFields core={core} layout="row" />
      <label className="flex h-10 shrink-0 items-center gap-2 border-b border-hairline px-4 text-sm">
        <span className="w-12 text-ink-3">Subject</span>
        <input
          value={core.subject}
          onChange={event => core.setSubject(event.target.value)}
          className="min-w-0 flex-1 text-ink-1 outline-none"
        />
      </label>
    </div>
  )
}
