import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { useRef, useState } from 'react'
import { walkOptions } from '../../pieces/walk-options.ts'
import { CompanyTile } from '../company-tile.tsx'
import { type CompanyChoice, type ContactEditorValues, matchingContactCompanies } from './editor-values.ts'
import { Field } from './field.tsx'

const CloseGlyph = SEMANTIC_ICONS['action.close']

type CompanyValues = Pick<ContactEditorValues, 'currentCompanyName' | 'currentCompanyGid'>

export interface CompanyFieldProps {
  values: CompanyValues
  companies: readonly CompanyChoice[]
  onChange: (values: CompanyValues) => void
}

function captionOf({ currentCompanyName, currentCompanyGid }: CompanyValues): string {
  const name = currentCompanyName.trim()
  if (currentCompanyGid) {
    return `Linked to ${name}. Their company page will list this contact, and enrichment can fill the rest.`
  }
  if (name) return 'Saved as written. No company link is needed.'
  return 'Type freely. If it matches a company you already have, you can link it.'
}

/**
 * A company as free text, which can be linked to one of the user's companies. Typing drops the link. The arrow keys lead
 * to the field's buttons, and Tab past them: the words for the next field would press them.
 */
export function CompanyField({ values, companies, onChange }: CompanyFieldProps) {
  const { currentCompanyName: name, currentCompanyGid: gid } = values
  const input = useRef<HTMLInputElement>(null)
  const [hasFocus, setFocus] = useState(false)
  const matches = hasFocus && !gid ? matchingContactCompanies(companies, name) : []
  function change(currentCompanyName: string, currentCompanyGid: string | null) {
    onChange({ currentCompanyName, currentCompanyGid })
    // The pressed button is about to go, and the focus would go with it.
    input.current?.focus()
  }
  return (
    <div
      className="order-first col-span-2 flex flex-col gap-1.5"
      onFocus={() => setFocus(true)}
      onBlur={event => setFocus(event.currentTarget.contains(event.relatedTarget))}
      onKeyDown={gid || matches.length > 0 ? walkOptions : undefined}
    >
      <Field
        ref={input}
        label="Company"
        placeholder="Type where they work"
        autoComplete="organization"
        maxLength={255}
        value={name}
        onChange={typed => change(typed, null)}
        trailing={
          gid && (
            <Button
              variant="neutral"
              size="sm"
              tabIndex={-1}
              aria-label="Unlink this company"
              onClick={() => change(name, null)}
            >
              Linked
              <CloseGlyph className="size-3" />
            </Button>
          )
        }
      />
      {matches.length > 0 && (
        <div
          className="rounded-lg border border-hairline bg-surface-0 p-1"
          onMouseDown={event => event.preventDefault()}
        >
          {matches.map(match => (
            <Match
              key={match.globalCompanyId}
              company={match}
              onLink={() => change(match.name, match.globalCompanyId)}
            />
          ))}
          <p className="type-caption px-2 py-1.5 text-ink-3">
            Or keep “{name.trim()}” as written. That is a complete answer.
          </p>
        </div>
      )}
      <p className="type-caption text-ink-3">{captionOf(values)}</p>
    </div>
  )
}

function Match({ company: { name, industry, contactCount }, onLink }: { company: CompanyChoice; onLink: () => void }) {
  const caption = [industry, contactCount !== undefined && `${contactCount} in your network`]
    .filter(Boolean)
    .join(' · ')
  return (
    <InteractiveRow
      as="button"
      tabIndex={-1}
      className="flex items-center gap-2.5 rounded-md px-2 py-1.5"
      onActivate={onLink}
    >
      <CompanyTile size={28} logoUrl={null} />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="type-row-dense truncate">{name}</span>
        {caption && <span className="type-caption truncate text-ink-3">{caption}</span>}
      </span>
      <span className="type-caption text-ink-3">link</span>
    </InteractiveRow>
  )
}
