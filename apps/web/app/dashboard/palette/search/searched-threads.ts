import { bool, labels } from '@zenqo/local-db/display/read-fields.ts'
import { hasWordFrom, lower, moment, thenById } from './matching.ts'
import type { Searched } from './search-index.ts'

export interface SearchedThread {
  id: string
  subject: string
  snippet: string
  participants: readonly string[]
  at: number
}

const everybody = (thread: SearchedThread) => thread.participants.join(' ')

export const searchedThreads: Searched<SearchedThread> = {
  table: 'mail_threads',
  columns: `subject_normalized, snippet, participants, last_message_at, archived OR thread_id = '' AS is_hidden`,
  read: row =>
    bool(row, 'is_hidden')
      ? null
      : {
          id: String(row['id']),
          subject: lower(row, 'subject_normalized'),
          snippet: lower(row, 'snippet'),
          participants: labels(row, 'participants').map(participant => participant.toLowerCase()),
          at: moment(row, 'last_message_at'),
        },
  texts: thread => [thread.subject, thread.snippet, ...thread.participants],
  rules(query) {
    const isOneWord = !query.includes(' ')
    return [
      [1, thread => thread.subject === query],
      [0.95, thread => thread.subject.startsWith(query)],
      [0.85, thread => hasWordFrom(thread.subject, query)],
      [0.7, thread => (isOneWord ? (thread.participants[0] ?? '') : everybody(thread)).startsWith(query)],
      [0.55, thread => thread.subject.includes(query)],
      [
        0.4,
        thread =>
          isOneWord ? thread.participants.some(each => each.includes(query)) : everybody(thread).includes(query),
      ],
      [0.3, thread => isOneWord || thread.snippet.includes(query)],
    ]
  },
  compare: (a, b) => thenById(b.at - a.at, a, b),
}
