import { navigation, PAGES } from '../rules/open.ts'
import { capitalised } from '../wording.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

export const openScenes = [
  scene('open', async turn => {
    const { people, emails, events, tasks, groups } = await castOf(turn)
    const [person, email, event, task, group] = [pick(people), pick(emails), pick(events), pick(tasks), pick(groups)]
    await turn.say('Each of these opens at once, and stays as a button.')
    showCards(
      turn,
      navigation('profile', person.fullName, person.id),
      navigation('email', email.subject, email.id),
      navigation('calendar', event.title, event.id),
      navigation('tasks', task.title, task.id),
      navigation('groups', group.name, group.id),
      ...PAGES.map(page => navigation(page, capitalised(page))),
    )
  }),
  scene('highlight', async turn => {
    const { emails } = await castOf(turn)
    const messageIds = [pick(emails), ...emails.slice(1, 3)].map(({ id }) => id)
    await turn.say('This opens the inbox at the first of these mails.')
    showCards(turn, {
      version: 1,
      kind: 'ui_action',
      label: 'Your newest mail',
      action: { type: 'highlight_inbox', messageIds },
    })
  }),
]
