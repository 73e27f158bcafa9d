import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useState } from 'react'
import type { RecipientChip } from '../core/compose-initial.ts'
import { RecipientMultiSelect } from '../recipients/recipient-multi-select.tsx'
import { addressesOf } from '../recipients/addresses.ts'
import { type ComposeCore, hasTypedName } from '../core/use-compose-core.ts'
import { FIELD_INPUT, FIELD_ROW } from './window-frame.tsx'

type CopyRow = 'cc' | 'bcc'

/** Which of the Cc and Bcc rows show, and the button that adds what is missing. */
export function useCopyRows(core: ComposeCore) {
  const [rows, setRows] = useState({ cc: core.cc.length > 0, bcc: core.bcc.length > 0, focus: null as CopyRow | null })
  // The assistant, or another device, can add somebody. A row that has shown stays, as the cursor may be in it.
  const cc = rows.cc || core.cc.length > 0 || hasTypedName(core, 'cc')
  const bcc = rows.bcc || core.bcc.length > 0 || hasTypedName(core, 'bcc')
  if (cc !== rows.cc || bcc !== rows.bcc) setRows({ ...rows, cc, bcc })
  const button = (label: string, focus: CopyRow) => (
    <Button
      variant="unselected"
      size="sm"
      className="px-1.5 text-xs"
      onClick={() => setRows({ cc: true, bcc: true, focus })}
    >
      {label}
    </Button>
  )
  return {
    ...rows,
    bothButton: !core.isLinkedIn && !rows.cc && !rows.bcc && button('Cc/Bcc', 'cc'),
    ccButton: !rows.cc && button('Cc', 'cc'),
    bccButton: !rows.bcc && button('Bcc', 'bcc'),
  }
}

interface AddressRowsProps {
  core: ComposeCore
  copies: ReturnType<typeof useCopyRows>
  showTo: boolean
}

export function AddressRows({ core, copies, showTo }: AddressRowsProps) {
  function changeTo(chips: RecipientChip[]) {
    core.setTo(chips)
    // Otherwise a LinkedIn message would still go to the contact whose chip was removed.
    const picked = core.linkedInRecipient?.email?.toLowerCase()
    if (picked && !addressesOf(chips).includes(picked)) core.setLinkedInRecipient(null)
  }

  return (
    <>
      {showTo && (
        <RecipientMultiSelect
          layout="row"
          label="To"
          placeholder="Name or email"
          value={core.to}
          {...core.typedIn('to')}
          onChange={changeTo}
          onPickContact={({ id, name, email }) =>
            core.setLinkedInRecipient({ contactId: id, name: name ?? email, email })
          }
          trailing={copies.bothButton}
        />
      )}
      {!core.isLinkedIn && (
        <>
          {copies.cc && (
            <RecipientMultiSelect
              layout="row"
              label="Cc"
              placeholder=""
              value={core.cc}
              {...core.typedIn('cc')}
              onChange={core.setCc}
              autoFocus={copies.focus === 'cc'}
              trailing={copies.bccButton}
            />
          )}
          {copies.bcc && (
            <RecipientMultiSelect
              layout="row"
              label="Bcc"
              placeholder=""
              value={core.bcc}
              {...core.typedIn('bcc')}
              onChange={core.setBcc}
              autoFocus={copies.focus === 'bcc'}
              trailing={copies.ccButton}
            />
          )}
          <div className={FIELD_ROW}>
            <input
              aria-label="Subject"
              placeholder="Subject"
              value={core.subject}
              onChange={event => core.setSubject(event.target.value)}
              className={`${FIELD_INPUT} font-medium placeholder:font-normal`}
            />
          </div>
        </>
      )}
    </>
  )
}
