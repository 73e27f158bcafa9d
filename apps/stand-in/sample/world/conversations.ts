import type { Industry } from './companies.ts'

/** A correspondence between the owner and one person. Words in braces are filled in: see `converse` in `threads.ts`. */
export interface Conversation {
  subject: string
  /** The people whom it suits; everybody when absent. */
  industries?: readonly Industry[]
  /** In turn, beginning with "them" or with "me", an empty line between paragraphs. */
  begins: 'them' | 'me'
  messages: readonly string[]
  /** File names that come with the first message. */
  files?: readonly string[]
  /** What is left to do when the last message is read. */
  open?: { kind: 'you_owe' | 'they_owe'; act: string; title: string; quote: string }
}

const PORTS_AND_POWER = ['Energy', 'Logistics', 'Manufacturing', 'Construction'] as const
const MONEY = ['Investment', 'Finance'] as const

export const conversations: readonly Conversation[] = [
  {
    subject: 'Shore power at {port}: who decides?',
    industries: PORTS_AND_POWER,
    begins: 'me',
    messages: [
      `Hi {first},

We are putting together the plan for berths 4 to 6 in {port}, and your name came up twice this week as the person who knows how the grid connection was won last time.

Could I borrow you for twenty minutes? I mostly want to understand who has to say yes, and in which order.`,
      `Hi Robin,

Happy to. Short version: the harbour master wants it, the network operator is short of people, and the city signs last. If you go to the city first you lose three months, as we did.

I am free {day} after two. Bring the single-line diagram if you have one, even a rough one.`,
      `That is gold, thank you. {day} at half past two works. I will send the diagram the evening before.`,
    ],
    open: {
      kind: 'you_owe',
      act: 'send_file',
      title: 'Send {first} the single-line diagram',
      quote: 'I will send the diagram the evening before.',
    },
  },
  {
    subject: 'Draft of the partnership agreement',
    begins: 'them',
    files: ['Partnership agreement v3.docx', 'Comments.pdf'],
    messages: [
      `Hi Robin,

Attached is version three. Legal on our side can live with everything except 7.2, where the notice period still says ninety days. We would like sixty, so that it matches the rest of our contracts.

If you can confirm by {day} we can sign before the quarter ends.

Best wishes
{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'decide',
      title: 'Decide on the notice period in the agreement with {company}',
      quote: 'If you can confirm by {day} we can sign before the quarter ends.',
    },
  },
  {
    subject: 'Introduction to {other}?',
    begins: 'them',
    messages: [
      `Robin, hello!

I saw that you know {other} at {otherCompany}. We have been trying to reach their team for a month about a pilot in {city}, and all we get is the contact form.

Would you be comfortable making an introduction? I am happy to write the two lines you would forward. And if the answer is no, no hard feelings at all.

{first}`,
      `Hi {first},

Gladly, but let me ask first whether it suits. Send me the two lines and one sentence on why now.`,
      `Why now: their tender closes at the end of the month, and nobody on the list has run a site in the cold. We have, twice.

Two lines are below. Thank you, I owe you a coffee.

"{company} {does}. They would like to show you what they learned in {city}, in half an hour, with no slides."`,
    ],
    open: {
      kind: 'you_owe',
      act: 'introduce',
      title: 'Introduce {first} to {other}',
      quote: 'Would you be comfortable making an introduction?',
    },
  },
  {
    subject: 'Notes from {port}',
    industries: PORTS_AND_POWER,
    begins: 'them',
    files: ['Site visit.pdf'],
    messages: [
      `Hi Robin,

Thank you for walking the quay with us in that wind. Three things I took away:

1. The substation has room for one more transformer, not two.
2. Ships stay for nine hours on average, so a smaller battery does the job.
3. The crane operators would like to be asked before anything moves.

I put the photos and the measurements into the attached file. Tell me if I misheard anything.

{first}`,
      `Hi {first},

Number three made me smile, because it is the one that decides everything. I will call the crew lead this week.

The average hides the weekend: on Saturdays they stay for fourteen hours. Can your model take that?`,
      `It can. I will run it again with the weekend split out and send you both curves on {day}.`,
    ],
    open: {
      kind: 'they_owe',
      act: 'send_file',
      title: '{first} sends both load curves for {port}',
      quote: 'I will run it again with the weekend split out and send you both curves on {day}.',
    },
  },
  {
    subject: 'Series B: two questions before our committee',
    industries: MONEY,
    begins: 'them',
    messages: [
      `Dear Robin,

Our committee meets on {day}. Two questions came back from the first reading, and I would rather hear the answers from you than guess:

How much of the pipeline depends on public money? And what happens to the margin when the customer owns the battery?

A paragraph each is plenty.

Kind regards
{first}`,
      `Dear {first},

About a third of the pipeline has public money in it, and none of it depends on that money alone. Where the customer owns the battery our margin falls by four points, but we get paid in the first year rather than over ten.

The model behind both numbers is in the data room, tab "Ownership".`,
      `Clear and quick, thank you. I will call you on {day} as soon as we are out of the room.`,
    ],
    open: {
      kind: 'they_owe',
      act: 'follow_up',
      title: '{first} calls after the committee',
      quote: 'I will call you on {day} as soon as we are out of the room.',
    },
  },
  {
    subject: 'Dinner when you are in {city}',
    begins: 'them',
    messages: [
      `Robin! I hear that you will be in {city} next week. There is a place around the corner from us that does one dish a night and does it well.

{day}, eight o'clock? Bring nobody important.

{first}`,
      `Yes to all of it. I land at five, so eight is perfect. What is the dish on {day}s?`,
      `Fish, since you ask. See you there.`,
    ],
  },
  {
    subject: 'Speaking slot on energy in ports',
    industries: ['Media', 'Research', 'Consulting'],
    begins: 'them',
    messages: [
      `Hello Robin,

We are planning an afternoon about energy in ports, some 150 people, most of them from operators and cities. We would love to have you for fifteen minutes and then a conversation on stage.

What we would like to hear is the part that went wrong in the first project. There are enough success stories already.

Could you let me know by {day}? Travel and a night in {city} are on us.

Warm regards
{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'reply',
      title: 'Tell {first} whether you speak in {city}',
      quote: 'Could you let me know by {day}?',
    },
  },
  {
    subject: 'Re: Price for the second site',
    industries: PORTS_AND_POWER,
    begins: 'me',
    messages: [
      `Hi {first},

As promised, the price for the second site. It is eleven per cent below the first one, because the drawings can be used again and the permit office knows us now.

The offer holds until the end of next month.`,
      `Hi Robin,

Thanks. Eleven is good, though I had fifteen in my head after our last call. Is there anything we could take off your hands? We have our own crane and people who can lay cable.`,
      `If you lay the cable, we are at fourteen, and I get to keep my installation team for {port}. Would that work?`,
    ],
    open: {
      kind: 'they_owe',
      act: 'decide',
      title: '{first} decides on the price for the second site',
      quote: 'Would that work?',
    },
  },
  {
    subject: 'A reference for Hana',
    begins: 'them',
    messages: [
      `Hi Robin,

Hana Petrova has applied to lead our partner team and gave your name. I have one question rather than ten: what should we do in her first month so that she does well?

A short call or a short mail, whichever is easier for you.

Thanks
{first}`,
      `Hi {first},

Give her one difficult partner and no template. She will come back with a better process than the one you have.

In the second month, make sure that she takes a holiday. I would hire her again tomorrow.`,
      `That tells me more than the whole application. Thank you!`,
    ],
  },
  {
    subject: 'Moving our call',
    begins: 'them',
    messages: [
      `Hi Robin,

I am so sorry, our daughter has a fever and I am at home tomorrow. Could we move to {day}, same time?

{first}`,
      `Of course. {day} it is, and I hope that she feels better soon.`,
    ],
  },
  {
    subject: 'Charger 12 goes offline at night',
    industries: PORTS_AND_POWER,
    begins: 'them',
    files: ['charger-12.log'],
    messages: [
      `Hi Robin,

I know that you are not support, but support has had this for two weeks. Charger 12 drops off the network every night between two and four. The ferry that needs it leaves at five.

The log is attached. Could you make sure that somebody looks at it today?

{first}`,
      `Hi {first},

You did right to write. Our on-call engineer has the log. It looks as if the modem updates itself at two and never comes back. We have switched that off for now, and tonight somebody stays awake with it.

I will write to you in the morning either way.`,
      `Thank you, Robin. This is the answer I was hoping for.`,
      `Good morning! It stayed on all night. We are replacing the modem on {day} so that you don't have to take my word for it.`,
    ],
  },
  {
    subject: 'Congratulations on the new role',
    begins: 'me',
    messages: [
      `{first}, I just read the news. {title} at {company}! Nobody deserves it more, and nobody will enjoy the budget meetings less.

Let me buy you lunch before your calendar fills up.`,
      `Ha, thank you! The first budget meeting was this morning, and you are right.

Lunch, yes. My assistant would say "in three weeks". I say {day}.`,
    ],
    open: {
      kind: 'you_owe',
      act: 'schedule',
      title: 'Fix lunch with {first}',
      quote: 'My assistant would say "in three weeks". I say {day}.',
    },
  },
  {
    subject: 'Interview for our issue on harbours',
    industries: ['Media'],
    begins: 'them',
    messages: [
      `Dear Robin,

I am writing a long piece about the people who electrify harbours, and I am tired of quoting ministers. Could we talk for an hour? I would like to see a site at night, if that is allowed.

The piece closes in three weeks. You would see your quotes before we print, not the rest.

{first}`,
      `Dear {first},

A night visit is allowed if you wear the ugly boots. Let me ask {port}, they like visitors who ask real questions.`,
    ],
    open: {
      kind: 'you_owe',
      act: 'follow_up',
      title: 'Ask {port} for a night visit with {first}',
      quote: 'Let me ask {port}, they like visitors who ask real questions.',
    },
  },
  {
    subject: 'Tender documents, final check',
    industries: PORTS_AND_POWER,
    begins: 'them',
    files: ['Tender part A.pdf', 'Tender part B.pdf', 'Price sheet.xlsx'],
    messages: [
      `Robin,

These go in on {day} at noon. I have read part A three times and can no longer see it. Could you look at the risk table on page 14? I think that we promise a delivery date there which nobody agreed to.

Thanks
{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'review',
      title: 'Check the risk table in the tender with {company}',
      quote: 'Could you look at the risk table on page 14?',
    },
  },
  {
    subject: 'What we learned in the first month',
    begins: 'them',
    messages: [
      `Hi Robin,

One month in, here is where we are. 41 of 60 people use it every day. The other 19 told us why they don't: twelve need it on the phone, five never got the invitation, and two prefer paper and have earned the right to.

The number that surprised me is the time between a question and its answer. It went from two days to three hours.

I would like to show this to our board on {day}. May I use your name?

{first}`,
      `Hi {first},

What a good report, above all the two with the paper. Use my name, and do tell them about the five lost invitations. Boards trust a number more when it comes with a mistake.`,
    ],
  },
  {
    subject: 'Invoice 2291',
    begins: 'them',
    files: ['Invoice 2291.pdf'],
    messages: [
      `Dear Robin,

Please find attached the invoice for the workshop in {city}. Our accounts team asks for your purchase order number, as it was missing last time and the payment went in a circle.

Many thanks
{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'pay',
      title: 'Send {company} the order number for invoice 2291',
      quote: 'Our accounts team asks for your purchase order number',
    },
  },
  {
    subject: 'Three candidates for the Lisbon office',
    begins: 'them',
    files: ['Candidates.pdf'],
    messages: [
      `Hi Robin,

Three people stand out. The first has run a bigger team than ours, the second speaks every language that our customers do, and the third asked me the best questions I have had in an interview this year.

Read the third one first. Could you see all of them on {day}?

{first}`,
      `I read the third one first, and then again. {day} works from ten until one. Please leave them half an hour between talks, so that nobody meets in the corridor.`,
    ],
  },
  {
    subject: 'Your question about batteries in the cold',
    industries: ['Energy', 'Manufacturing', 'Research'],
    begins: 'me',
    messages: [
      `Hi {first},

You know more about cells below zero than anybody I can call. How much capacity would you plan to lose at minus fifteen, if the container is heated but the heater fails for a night?`,
      `Hi Robin,

Plan for a fifth. You will measure less, but the warranty will ask about the night on which you measured more.

If the heater fails for two nights, don't charge until the cells are above five degrees again. That one rule saves you more money than any insulation. We published the curves last year, I can send them.`,
      `Please do send the curves. And thank you, "don't charge below five" is going on a sign.`,
    ],
    open: {
      kind: 'they_owe',
      act: 'send_file',
      title: '{first} sends the cold weather curves',
      quote: 'We published the curves last year, I can send them.',
    },
  },
  {
    subject: 'Our office is moving',
    begins: 'them',
    messages: [
      `Dear friends,

After nine years above the bakery we are moving. The new place is bigger and has a lift, and smells of nothing at all.

We would love to see you at the farewell on {day} from six. There will be bread.

{first} and everybody at {company}`,
    ],
  },
  {
    subject: 'Feedback on the proposal',
    begins: 'me',
    messages: [
      `Hi {first},

It has been ten days, so let me ask plainly: does the proposal miss something, or is it simply a busy month? Both are fine. I would just like to know which one to worry about.`,
    ],
    open: {
      kind: 'they_owe',
      act: 'reply',
      title: '{first} answers about the proposal',
      quote: 'does the proposal miss something, or is it simply a busy month?',
    },
  },
  {
    subject: 'Mentoring: your notes helped',
    begins: 'them',
    messages: [
      `Hi Robin,

I did what you said and asked for the number first. There was a long silence, I counted the ceiling tiles, and then they offered more than I would have asked for.

Same time next month? I would like to talk about how to leave a project without leaving the people.

{first}`,
      `{first}, I am grinning at my screen in the middle of a train. Well done!

Next month, same time. Bring the list of people.`,
    ],
  },
  {
    subject: 'Insurance for floating chargers',
    industries: ['Finance'],
    begins: 'them',
    messages: [
      `Dear Robin,

Our underwriters would cover the floating units, on two conditions: an inspection every six months, and a drawing that shows how a unit is cut loose in a storm.

The inspection we can arrange in {port}. Would your engineers have the drawing?

Kind regards
{first}`,
      `Dear {first},

They have the drawing and are proud of it. You will get it on {day}, with a film of the test, because it does look good.`,
    ],
    open: {
      kind: 'you_owe',
      act: 'send_file',
      title: 'Send {company} the storm release drawing',
      quote: 'You will get it on {day}, with a film of the test',
    },
  },
  {
    subject: 'Can your team visit ours?',
    begins: 'them',
    messages: [
      `Hello Robin,

Our people keep asking how you run handovers without meetings. Rather than explain it badly, I would like to bring six of them to London for a morning. They are curious and bring their own biscuits.

Would {day} in two weeks suit you?

{first}`,
      `Hello {first},

It would, and biscuits open every door here. Come at nine, then you see a real handover at half past. I will warn the team that somebody may take notes.`,
      `Perfect. Six people, one vegetarian, no shoes with heels. See you then!`,
    ],
  },
  {
    subject: 'Question about data in {city}',
    industries: ['Software', 'Health', 'Research'],
    begins: 'them',
    messages: [
      `Hi Robin,

Before we connect anything, our privacy officer needs to know three things: where the data is kept, who can read it, and how we get it out again if we part ways.

If you have this on one page somewhere, that page will save us both a month.

Best
{first}`,
      `Hi {first},

One page, attached. In short: in the region that you choose, only people on your own list, and with one button that gives you everything as plain files.

If your officer prefers to talk, ours is a nice person called Ibrahim.`,
    ],
  },
  {
    subject: 'The photograph from the quay',
    begins: 'them',
    files: ['quay-at-dawn.png'],
    messages: [
      `Robin, I found this while tidying up. You, me and the crane that was not supposed to move. Five years ago this week.

I thought that you would like to have it.

{first}`,
      `Oh, this made my day. I still have that jacket. It still smells of diesel.`,
    ],
  },
  {
    subject: 'Steering group: agenda for {day}',
    begins: 'them',
    messages: [
      `Hi all,

Agenda for {day}, forty-five minutes:

- where we stand in {port} (Robin, 10 minutes)
- the permit, and what we do if it is late (15 minutes)
- who talks to the neighbours (10 minutes)
- anything that cannot wait (10 minutes)

Please read the two pages before, so that nobody has to read them aloud.

{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'prepare',
      title: 'Prepare ten minutes on {port} for the steering group',
      quote: 'where we stand in {port} (Robin, 10 minutes)',
    },
  },
  {
    subject: 'Thank you for yesterday',
    begins: 'me',
    messages: [
      `Dear {first},

Thank you for your time yesterday, and for saying the uncomfortable part out loud. You are right that we sell the hardware and deliver the patience.

I have rewritten the first page with that in mind. May I send it to you once more before it goes out?`,
      `Dear Robin,

Please do. And thank you for not defending the old page, most people would have.`,
    ],
    open: {
      kind: 'you_owe',
      act: 'send',
      title: 'Send {first} the new first page',
      quote: 'May I send it to you once more before it goes out?',
    },
  },
  {
    subject: 'Signature needed: mutual NDA',
    begins: 'them',
    files: ['NDA Tidewell.pdf'],
    messages: [
      `Hi Robin,

The NDA is ready, with the two changes that your colleague asked for. Once you have signed I can open the drawings for your team, ideally before {day}.

Thanks!
{first}`,
    ],
    open: {
      kind: 'you_owe',
      act: 'sign',
      title: 'Sign the NDA with {company}',
      quote: 'Once you have signed I can open the drawings for your team',
    },
  },
]
