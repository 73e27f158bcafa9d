/*
 * Plays background jobs that progress by themselves, and the first result of an errand. The job
 * scene inserts a row for each job, hands its steps to a schedule and shows the job as pending at
 * once. The schedule writes one step to the row and sets itself again with the remaining steps
 * until none is left, so the list of steps is the only state it carries.
 */
import type { ErrandResult, PendingJob } from '@zenqo/contracts/chat/tool-results.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { writeRows } from '../../../../database/query.ts'
import { openSchedule } from '../../../../records/schedule.ts'
import type { AreaContext } from '../../../area.ts'
import { castOf, pick, scene } from './scene.ts'

const STEP_MS = 3000

type Progress = { status: 'claimed' | 'done' | 'failed'; summary?: string }

/** Plays the device of a scene's jobs: each job is the steps that its row has yet to take. */
export function sceneJobs(server: AreaContext) {
  // The entry's value is the list of steps still to take: its first is written now, the rest wait.
  // An empty list does nothing.
  const schedule = openSchedule<Progress[]>(server, 'chat.scene-jobs', async ([step, ...later], id) => {
    if (!step) return
    // A step without a summary writes null, so it clears the summary of an earlier step.
    await writeRows(
      server.database,
      sql`UPDATE fleet_jobs SET status = ${step.status}, result_summary = ${step.summary ?? null} WHERE id = ${id}`,
    )
    // Set under the same id only after the write has finished, so the steps of a job can't
    // overtake each other. A job with two steps takes the first after about 3 seconds and the
    // second after about 6.
    if (later.length > 0) schedule.set(id, server.time.now() + STEP_MS, later)
  })
  return schedule
}

export const jobScenes = [
  scene('job', async turn => {
    const { server, account } = turn
    const { id: contactId, fullName } = pick((await castOf(turn)).people)
    const claimed = { status: 'claimed' } as const
    // Pairs what the card shows with the steps that the row will take. The second job repeats
    // “claimed” to stay under way for one more step, so it is done after about 9 seconds instead
    // of 6. The third ends as failed and gives no reason.
    const jobs: [Omit<PendingJob, 'pending' | 'jobId'>, Progress[]][] = [
      [
        {
          jobKind: 'linkedin.enrich_contact',
          summary: `Reading the profile of ${fullName}`,
          landing: 'chat',
          expected: 'seconds',
        },
        [claimed, { status: 'done', summary: `The profile of ${fullName} is up to date.` }],
      ],
      [
        {
          jobKind: 'linkedin.send_dm',
          summary: `Sending a message to ${fullName}`,
          landing: 'inbox',
          expected: 'minutes',
        },
        [claimed, claimed, { status: 'done' }],
      ],
      [
        {
          jobKind: 'linkedin.send_dm',
          summary: 'Sending a message that will fail',
          landing: 'chat',
          expected: 'when_a_device_wakes',
        },
        [claimed, { status: 'failed' }],
      ],
    ]
    for (const [job, steps] of jobs) {
      const jobId = crypto.randomUUID()
      // Bound to a device that doesn't exist, so that no real one takes it.
      await writeRows(
        server.database,
        sql`INSERT INTO fleet_jobs (id, user_id, workspace_id, kind, origin, contact_id, dispatch_scope)
          VALUES (${jobId}, ${account.userId}, ${account.workspaceId}, ${job.jobKind}, 'scene', ${contactId}, 'initiating_device')`,
      )
      // The row has to be there already, since each step is an UPDATE by id and would otherwise
      // change nothing.
      server.shared(sceneJobs).set(jobId, server.time.now() + STEP_MS, steps)
      turn.toolResult('take_action', { output: { pending: true, jobId, ...job } })
    }
    await turn.say('These jobs move on by themselves in the next seconds. Nothing reaches LinkedIn.')
  }),
  scene('errand', async turn => {
    const output: ErrandResult = {
      started: true,
      errand: { ref: 'a7k2', title: 'Compare three hotels in Rotterdam' },
      settingUp: true,
    }
    turn.toolResult('errand', { output })
    await turn.say('This is how an errand begins. No computer is behind it here.')
  }),
]
