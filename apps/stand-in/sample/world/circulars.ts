/** Mail that nobody wrote by hand. */
export interface Circular {
  fromName: string
  fromEmail: string
  subject: string
  category: 'newsletter' | 'security' | 'calendar' | 'notification'
  /** Each is a heading and a paragraph. */
  sections: readonly [heading: string, text: string][]
  link: { label: string; path: string }
}

export const circulars: readonly Circular[] = [
  {
    fromName: 'The Tide Table',
    fromEmail: 'letter@tidetable.example',
    subject: 'What a quiet harbour sounds like',
    category: 'newsletter',
    sections: [
      [
        'Engines off',
        'In Bergen the loudest thing on the quay is now a gull. We spent a night there with a microphone.',
      ],
      ['Number of the week', '38 per cent of the ferries ordered this year have a plug.'],
      [
        'Worth reading',
        'An essay on why cranes are painted yellow, and what happened in the one port where they are not.',
      ],
    ],
    link: { label: 'Read in the browser', path: '/issues/quiet-harbour' },
  },
  {
    fromName: 'The Tide Table',
    fromEmail: 'letter@tidetable.example',
    subject: 'The battery that came by train',
    category: 'newsletter',
    sections: [
      [
        'Forty tonnes, twelve hours',
        'Moving a battery by rail is slower than by road, and costs half. The timetable is the difficult part.',
      ],
      ['Three jobs', 'A harbour master, a grid planner and somebody who can explain both to a mayor.'],
    ],
    link: { label: 'Read in the browser', path: '/issues/by-train' },
  },
  {
    fromName: 'Product Notes',
    fromEmail: 'hello@productnotes.example',
    subject: 'Five questions to ask before you build it',
    category: 'newsletter',
    sections: [
      ['Who asked?', 'If the answer is "the roadmap", start again.'],
      ['What do they do today?', 'Somewhere there is a spreadsheet. Find it, and thank its owner.'],
      ['When would we stop?', 'Write the date down before the first line of code.'],
    ],
    link: { label: 'All five questions', path: '/five-questions' },
  },
  {
    fromName: 'Postbox Security',
    fromEmail: 'no-reply@postbox.example',
    subject: 'New sign-in from London',
    category: 'security',
    sections: [
      ['Was this you?', 'Your account was used on a new computer in London. If it was you, there is nothing to do.'],
      ['If it was not', 'Change your password now and end all other sessions.'],
    ],
    link: { label: 'Review activity', path: '/security' },
  },
  {
    fromName: 'Railway Bookings',
    fromEmail: 'tickets@northseatrains.example',
    subject: 'Your tickets to Hamburg',
    category: 'notification',
    sections: [
      ['Outward', 'London 08:31, Brussels 11:52 (change), Hamburg 18:04. Coach 12, seat 45, by the window.'],
      ['Good to know', 'Be at the gate thirty minutes before departure, with your passport.'],
    ],
    link: { label: 'Show tickets', path: '/tickets' },
  },
  {
    fromName: 'Calendar',
    fromEmail: 'invitations@postbox.example',
    subject: 'Invitation: Grid connection workshop',
    category: 'calendar',
    sections: [
      ['Grid connection workshop', 'Two hours, in the large room and online. Please bring your single-line diagrams.'],
      ['Going?', 'Yes, no or maybe: the organiser would like to order lunch.'],
    ],
    link: { label: 'Open the event', path: '/events/grid-workshop' },
  },
  {
    fromName: 'Expense Helper',
    fromEmail: 'reports@expensehelper.example',
    subject: 'Your report for last month was approved',
    category: 'notification',
    sections: [
      [
        'Approved',
        'The money arrives within three working days. One taxi receipt was hard to read, but we believed you.',
      ],
    ],
    link: { label: 'See the report', path: '/reports/latest' },
  },
  {
    fromName: 'Summit on Clean Ports',
    fromEmail: 'team@cleanportsummit.example',
    subject: 'Early tickets end on Friday',
    category: 'newsletter',
    sections: [
      ['Two days, one quay', '80 speakers, no panels of more than three people, and lunch on a ship.'],
      ['New this year', 'A room in which operators ask and vendors only listen.'],
    ],
    link: { label: 'Get a ticket', path: '/tickets' },
  },
]
