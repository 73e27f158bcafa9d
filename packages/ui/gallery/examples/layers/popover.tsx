/*
 * Shows popovers placed by alignment and by an anchor.
 */
import { Button } from '../../../src/buttons/button.tsx'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '../../../src/layers/popover.tsx'
import { Row } from '../../layout.tsx'

/**
 * "as const" keeps the words as literal types instead of string. Each one serves as key, button
 * text, alignment and accessible name.
 */
export const Alignments = () => (
  <Row>
    {(['start', 'center', 'end'] as const).map(align => (
      <Popover key={align}>
        <PopoverTrigger asChild>
          <Button variant="secondary">{align}</Button>
        </PopoverTrigger>
        <PopoverContent align={align} aria-label={align}>
          <p className="type-secondary p-2">Ada last wrote on Tuesday.</p>
        </PopoverContent>
      </Popover>
    ))}
  </Row>
)

/**
 * PopoverAnchor encloses the trigger, so the content is placed against the whole row and not
 * against the small button at its end.
 */
export const Anchored = () => (
  <Popover>
    <PopoverAnchor className="flex items-center justify-between rounded-md bg-surface-1 p-3">
      <span className="text-sm">The popover stands under this whole row.</span>
      <PopoverTrigger asChild>
        <Button size="sm" variant="tertiary">
          Open
        </Button>
      </PopoverTrigger>
    </PopoverAnchor>
    <PopoverContent align="start" aria-label="Under the row">
      <p className="type-secondary p-2">Aligned with the start of the row.</p>
    </PopoverContent>
  </Popover>
)
