import { Button } from '@zenqo/ui/buttons/button.tsx'

const HOME_EXAMPLES = {
  'A report': 'Write me a report on seed funds backing French fintech, then warm intros to each',
  'An intro': 'Who can introduce me to [LinkedIn URL]?',
  'A flight to Lisbon': 'Find me a morning flight to Lisbon on Thursday',
  'A table for Thursday': 'Book a table for four near the office on Thursday at 8',
  'A workflow': 'Every Monday, log my new contacts in HubSpot and update their deal stage',
}

export type AskExample = (question: string, button: HTMLElement) => void

/** Questions to begin with, while there are no conversations yet. */
export const HomeExamples = ({ onAsk }: { onAsk: AskExample }) => (
  <div className="-mt-8 flex animate-overlay-enter flex-wrap justify-center gap-1">
    {Object.entries(HOME_EXAMPLES).map(([label, question]) => (
      <Button
        key={label}
        variant="tertiary"
        aria-label={question}
        className="font-normal text-ink-3"
        onClick={event => onAsk(question, event.currentTarget)}
      >
        {label}
      </Button>
    ))}
  </div>
)
