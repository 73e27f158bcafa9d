import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Fragment, useMemo } from 'react'
import type { ChangeDescription } from '../signal-describers.ts'
import { changeLine } from './change-line.ts'

const ArrowGlyph = SEMANTIC_ICONS['navigation.forward']
const TONES = { removed: 'text-ink-4 line-through', kept: 'text-ink-2', added: 'font-medium text-ink-1' }

export function ChangeText({ kind, diff: { previous, current } }: { kind: string; diff: ChangeDescription }) {
  const { runs, spoken } = useMemo(() => changeLine(kind, { previous, current }), [kind, previous, current])
  return (
    <span data-feed-change="" className="relative wrap-anywhere">
      {spoken && <span className="sr-only">{spoken}</span>}
      <span aria-hidden={spoken ? true : undefined}>
        {runs.map((run, index) =>
          run.kind === 'arrow' ? (
            <ArrowGlyph key={index} aria-hidden="true" size={12} className="mx-1 inline align-[-1.5px] text-ink-4" />
          ) : (
            <Fragment key={index}>
              {runs[index - 1]?.kind === 'words' && ' '}
              <span className={TONES[run.tone]}>{run.text}</span>
            </Fragment>
          ),
        )}
      </span>
    </span>
  )
}
