/*
 * Shows the user's trusted people in groups, or on the subpage only the blocked ones. One view
 * store supplies both the lists and `circle`, the object through which they are loaded and
 * changed. The section keeps the error line, the toast and the open dialogue, and hands `circle`
 * and `run` down to the rows, so a row's result is reported here and not in the row. The dialogue
 * gets `circle` directly and reports what it sent through `flash`.
 */
import type { CirclePeople } from '@zenqo/contracts/circle.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Switch } from '@zenqo/ui/forms/switch.tsx'
import { useState } from 'react'
import { leaveForSignIn } from '../../../session/ending/leave-for-sign-in.ts'
import { useConnectionToast } from '../../connections/connection-toast.tsx'
import { SettingsGroup } from '../../pieces/settings-rows.tsx'
import { useSettingsViewLoaded, useWhenShown } from '../frame/settings-panel.tsx'
import { ErrorLine, Note, SettingsLoadError } from '../parts/notices.tsx'
import { ButtonRow, Icon, Tile, TileRow } from '../parts/rows.tsx'
import { useViewStore } from '../store/use-view-store.ts'
import {
  ADD_PLACEHOLDER,
  BLOCKED_EMPTY,
  BLOCKED_LEDE,
  TRUSTED_FAILED,
  TRUSTED_FOOT,
  TRUSTED_SUGGEST_ME,
} from './trusted-copy.ts'
import { TrustedDialog, type Dialogue } from './trusted-dialog.tsx'
import { createTrustedPeople, type CircleResult } from './trusted-people.ts'
import { BlockedRow, Person, RequestRow, TrustedRow, type RowActions } from './trusted-rows.tsx'

const COPY = { requests: 'Requests', trusted: 'Trusted', add: 'Add', suggestions: 'You may know', connect: 'Connect' }

/** The Trusted people section, or with `blocked` its subpage of blocked people. */
export function TrustedSection({ blocked = false }: { blocked?: boolean }) {
  const [{ people, failed }, circle] = useViewStore(context => createTrustedPeople(context, leaveForSignIn))
  const [toast, flash] = useConnectionToast()
  const [error, setError] = useState<string | null>(null)
  // Closing compares by identity: `onClose` clears this only if the dialogue that closed is still
  // the current one. A late close of an "add" dialogue therefore leaves a "connect" one alone that
  // was opened in the meantime.
  const [dialogue, setDialogue] = useState<Dialogue | null>(null)
  useSettingsViewLoaded(people, failed)
  useWhenShown(circle.load)
  // `failed` counts only while there are no people to show, so lists that are already there stay
  // when it is set. Before the first answer this renders nothing. The hooks stand above this
  // return because React needs them in the same order on every render.
  if (!people) return failed && <SettingsLoadError title={TRUSTED_FAILED} onRetry={circle.load} />

  // Takes an action that is already under way and turns its result into feedback: a refusal shows
  // its message and reloads the lists, while a success flashes `done` if there is one and returns
  // before that reload. The old error goes first, so it does not stand beside a newer attempt.
  async function run(action: Promise<CircleResult>, done?: string) {
    setError(null)
    const result = await action
    if (result.ok) return done && flash(done)
    setError(result.message)
    // The row may be out of date.
    void circle.load()
  }

  return (
    <>
      {blocked && <Note className="mb-4">{BLOCKED_LEDE}</Note>}
      {error && <ErrorLine className="mb-4">{error}</ErrorLine>}
      {blocked ? (
        <BlockedList {...{ people, circle, run }} />
      ) : (
        <TrustedLists {...{ people, circle, run }} onOpen={setDialogue} />
      )}
      <TrustedDialog
        dialogue={dialogue}
        circle={circle}
        onClose={closed => setDialogue(current => (current === closed ? null : current))}
        onSent={flash}
      />
      {toast}
    </>
  )
}

/**
 * Taking `people` out of these props leaves just the `RowActions`, which is why both lists can
 * spread the rest into their rows. A prop added here would reach the rows too, unless it is taken
 * out as `onOpen` is below.
 */
type ListProps = RowActions & { people: CirclePeople }

function BlockedList({ people, ...actions }: ListProps) {
  if (people.blocked.length === 0) return <p className="type-body px-1 text-ink-2">{BLOCKED_EMPTY}</p>
  return (
    <SettingsGroup>
      {people.blocked.map((row, index) => (
        <BlockedRow key={row.blockId} row={row} index={index} {...actions} />
      ))}
    </SettingsGroup>
  )
}

interface TrustedListsProps extends ListProps {
  onOpen(dialogue: Dialogue): void
}

/**
 * The group with the "suggest me" switch also holds the blocked people. The switch has index 0, so
 * a blocked row gets its own index plus one: two blocked people have 1 and 2. Groups for requests,
 * trusted people and suggestions are left out when empty, whereas the add row and the switch stay.
 */
function TrustedLists({ people, onOpen, ...actions }: TrustedListsProps) {
  const { requests, trusted, suggestions, blocked, suggestMe } = people
  return (
    <div>
      {requests.length > 0 && (
        <SettingsGroup title={COPY.requests}>
          {requests.map((row, index) => (
            <RequestRow key={row.linkId} row={row} index={index} {...actions} />
          ))}
        </SettingsGroup>
      )}
      {trusted.length > 0 && (
        <SettingsGroup title={COPY.trusted}>
          {trusted.map((row, index) => (
            <TrustedRow key={row.linkId} row={row} index={index} {...actions} />
          ))}
        </SettingsGroup>
      )}
      <SettingsGroup title={COPY.add}>
        <ButtonRow
          leading={<Tile className="type-row-dense text-ink-3">@</Tile>}
          label={ADD_PLACEHOLDER}
          trail={<Icon name="action.add" className="text-ink-3" />}
          onClick={() => onOpen({ kind: 'add' })}
        />
      </SettingsGroup>
      {suggestions.length > 0 && (
        <SettingsGroup title={COPY.suggestions}>
          {suggestions.map((row, index) => (
            <TileRow key={row.suggestionId} index={index} tile={<Person name={row.name} />} label={row.name}>
              <Button variant="neutral" size="sm" onClick={() => onOpen({ kind: 'connect', row })}>
                {COPY.connect}
              </Button>
            </TileRow>
          ))}
        </SettingsGroup>
      )}
      <SettingsGroup className="mt-8">
        <TileRow index={0} label={TRUSTED_SUGGEST_ME}>
          <Switch
            aria-label={TRUSTED_SUGGEST_ME}
            checked={suggestMe}
            onCheckedChange={on => void actions.run(actions.circle.suggestMe(on))}
          />
        </TileRow>
        {blocked.map((row, index) => (
          <BlockedRow key={row.blockId} row={row} index={index + 1} {...actions} />
        ))}
      </SettingsGroup>
      <Note className="mt-3">{TRUSTED_FOOT}</Note>
    </div>
  )
}
