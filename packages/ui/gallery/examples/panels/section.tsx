/*
 * Shows sections in a narrow column, one with long text and one with a count and an action.
 */
import { IconButton } from '../../../src/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { Section } from '../../../src/panels/section.tsx'
import { ShowMore } from '../../../src/panels/show-more.tsx'

const AddGlyph = SEMANTIC_ICONS['action.add']
/**
 * The space at the end matters: repeat(2) puts nothing between the copies, so without it their
 * sentences would run together.
 */
const TEXT =
  'Ada wrote the notes on the analytical engine, and saw in it more than a machine for numbers: it might compose elaborate pieces of music of any degree of complexity. She signed her notes with her initials, and they run longer than the paper that they explain. '

export const LongText = () => (
  <div className="max-w-xs">
    <Section title="About">
      <ShowMore text={TEXT.repeat(2)} />
    </Section>
  </div>
)

/**
 * The count and the text are written separately and have to agree: one name and 11 others make 12.
 */
export const CountAndAction = () => (
  <div className="max-w-xs">
    <Section
      title="Contacts"
      count={12}
      headerExtra={
        <IconButton size="sm" aria-label="Add contact">
          <AddGlyph />
        </IconButton>
      }
    >
      <p className="type-secondary text-ink-2">Mary Somerville and 11 others</p>
    </Section>
  </div>
)
