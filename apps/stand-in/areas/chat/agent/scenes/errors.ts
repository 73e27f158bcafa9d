/*
 * Plays failed tool calls without running any tool, by writing their results straight into the
 * turn. One scene goes through the kinds of failure, the other shows a single failed read.
 */
import { scene, showCards } from './scene.ts'

/** One for each class that the transcript tells apart. No tool comes twice, or a later call would count as a repair. */
const FAILURES = {
  notebook__search_pages: 'fetch failed',
  search_emails: 'The request timed out',
  get_timeline: 'Invalid tool input: contactId is required',
  search_feed: 'Too many requests',
  get_email_thread: 'Thread not found',
  get_calendar: '401 unauthorized',
  find_intro_paths: 'An unexpected error',
}

export const errorScenes = [
  scene('errors', async turn => {
    for (const [toolName, errorText] of Object.entries(FAILURES)) turn.toolResult(toolName, { errorText })
    // This call and the next have no error text; the failure lies inside an ordinary output. The
    // tools named from here on are absent from FAILURES, which keeps to its rule of one call for
    // each tool.
    turn.toolResult('search_linkedin', { output: { needsDevice: true } })
    turn.toolResult('refresh_contact_intel', { output: { status: 'failed', reason: 'This profile is private.' } })
    showCards(turn, {
      version: 1,
      kind: 'action_error',
      action: 'archive_contact',
      title: 'Could not archive the contact',
      message: 'This contact was merged into another one.',
      retry: 'unsafe',
      code: 'CONTACT_MERGED',
    })
    // Neither an error nor a status, just an output with a key that stands for no known result.
    turn.toolResult('remember', { output: { unheardOf: true } })
    turn.toolResult('report_work', { errorText: 'This one never gets a card' })
    await turn.say('None of these failures is real.')
  }),
  scene('failed read', async turn => {
    turn.toolResult('search_contacts', { errorText: 'The request timed out' })
    await turn.say('The search failed. It only reads, so it is safe to try again.')
  }),
]
