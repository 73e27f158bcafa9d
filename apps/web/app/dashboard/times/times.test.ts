import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { detectTemporals } from './detect-temporals.ts'
import { buildMailQuickTimes, buildQuickTimes, fmtDayTime } from './quick-times.ts'

const PARIS = 'Europe/Paris'
/** A Friday, 10:00 in Paris. */
const FRIDAY = new Date('2026-03-06T09:00:00Z')
const detect = async (text: string, options = {}) =>
  (await detectTemporals(text, { now: FRIDAY, tz: PARIS, ...options })).map(({ at, ...found }) => ({
    ...found,
    at: at?.toISOString(),
  }))

test.each([
  ['tomorrow', { at: '2026-03-09T08:00:00.000Z', label: 'Mon, Mar 9', hasTime: false }],
  ['tomorrow morning', { label: 'Tomorrow at 9:00 AM', hasTime: true }],
  ['in 2 hours', { at: '2026-03-06T11:00:00.000Z', label: 'Today at 12:00 PM' }],
  ['call the bank friday 3pm', { salience: 1, surfaceHints: { snoozeable: true, taskable: true } }],
  ['every monday at 9', { kind: 'recurring', at: undefined, surfaceHints: { snoozeable: false, taskable: false } }],
  ['mondays at 9', { kind: 'recurring' }],
  ['monday at 9 every week', { kind: 'recurring' }],
  ['we met yesterday', { kind: 'past-reference', future: false, salience: 0.3 }],
  ['the mail from last friday', { kind: 'past-reference' }],
  ['maybe sometime next week', { precision: 'vague', parseConfidence: 0.55 }],
  ['later today', { precision: 'exact' }],
  ['around 3pm', { precision: 'approximate' }],
  ['monday from 2pm to 4pm', { kind: 'range' }],
])('"%s"', async (text, found) => {
  expect(await detect(text)).toMatchObject([found])
})

/** What was typed, when it is due there, and the text without its date. */
type Sentence = [typed: string, due: string | null, rest?: string]
const SENTENCES: Record<string, Sentence[]> = {
  '2026-03-06T10:00:00+01:00 Europe/Paris': [
    ['call mum tonight', 'Fri Mar 6 20:00', 'call mum'],
    ['midnight tonight', 'Sat Mar 7 00:00'],
    ['tonight at 1', 'Sat Mar 7 01:00'],
    ['call mum in the evening', 'Fri Mar 6 20:00', 'call mum'],
    ['call mum this evening at 6', 'Fri Mar 6 18:00', 'call mum'],
    ['call mum at 4 this afternoon', 'Fri Mar 6 16:00', 'call mum'],
    ['friday afternoon', 'Fri Mar 6 15:00'],
    ['call mum at 8', 'Fri Mar 6 20:00', 'call mum'],
    ['dinner with Sam saturday at 7', 'Sat Mar 7 19:00', 'dinner with Sam'],
    ['next Tuesday at 3', 'Tue Mar 10 15:00'],
    ['Call Tom quarter to 5 tomorrow', 'Sat Mar 7 16:45', 'Call Tom'],
    ['call Tom tomorrow at half past 9', 'Sat Mar 7 09:30', 'call Tom'],
    ['call Tom at a quarter past 11 pm', 'Fri Mar 6 23:15', 'call Tom'],
    ['eat at quarter to 1', 'Fri Mar 6 12:45', 'eat'],
    ['eat at quarter to 12pm', 'Fri Mar 6 11:45', 'eat'],
    ['call Tom at ten past 3', 'Fri Mar 6 15:10', 'call Tom'],
    ['meet at ten to 4 with Tom', 'Fri Mar 6 15:50', 'meet with Tom'],
    ['invite five to 10 people', null],
    ['meet Tom from five to six', null],
    ['call Tom half past 7 tomorrow evening', 'Sat Mar 7 19:30', 'call Tom'],
    ['call Tom tomorrow in the evening', 'Sat Mar 7 20:00', 'call Tom'],
    ['call Tom (mon 3pm)', 'Mon Mar 9 15:00', 'call Tom'],
    ['meet Tom monday 2-3', 'Mon Mar 9 14:00', 'meet Tom'],
    ['see Tom the 14th at 10', 'Sat Mar 14 10:00', 'see Tom'],
    ['call Tom after the weekend', 'Mon Mar 9 09:00', 'call Tom'],
    ['call Tom before the weekend', 'Fri Mar 6 15:00', 'call Tom'],
    ['plan weekend trip', null],
    ['call Tom at eight in the morning', 'Sat Mar 7 08:00', 'call Tom'],
    ['call Tom at 5 in the evening', 'Fri Mar 6 17:00', 'call Tom'],
    ['dinner 7 to 8 in the evening', 'Fri Mar 6 19:00', 'dinner'],
    ['take 2 in the evening', 'Fri Mar 6 20:00', 'take 2'],
    ['call Tom sat in the afternoon', 'Sat Mar 7 15:00', 'call Tom'],
    ['call Tom in the evening next month', 'Mon Apr 6 20:00', 'call Tom'],
    ['send it by the end of the week', 'Fri Mar 6 15:00', 'send it'],
    ['write the end of the week report', null],
    ['call Tom friday 6th', 'Fri Mar 6 15:00', 'call Tom'],
    ['monday 1st thing call Tom', 'Mon Mar 9 09:00', '1st thing call Tom'],
    ['monday 3-4 guests', 'Mon Mar 9 09:00', '3-4 guests'],
    ['call Tom in a quarter of an hour', 'Fri Mar 6 10:15', 'call Tom'],
    ['call Tom a week today', 'Fri Mar 13 09:00', 'call Tom'],
    ['feed the baby at half past 3 in the morning', 'Sat Mar 7 03:30', 'feed the baby'],
    ['call Tom 7:30 tomorrow evening', 'Sat Mar 7 19:30', 'call Tom'],
    ['call Tom around 5 tomorrow', 'Sat Mar 7 17:00', 'call Tom'],
    ['ask about 5 people tomorrow', 'Mon Mar 9 09:00', 'ask about 5 people'],
    ['call Tom at two tomorrow', 'Sat Mar 7 14:00', 'call Tom'],
    ['pay Tom 20 tomorrow morning', 'Sat Mar 7 09:00', 'pay Tom 20'],
    ['look at two flats tomorrow', 'Mon Mar 9 09:00', 'look at two flats'],
    ['tomorrow 05:30', 'Sat Mar 7 05:30'],
    ['wake up at 6 tomorrow', 'Sat Mar 7 06:00', 'wake up'],
    ['tomorrow @ 8am', 'Sat Mar 7 08:00'],
    ['in 17 hours', 'Sat Mar 7 03:00'],
    ['monday from 2 to 4', 'Mon Mar 9 14:00'],
    ['meet 11-1pm tomorrow', 'Sat Mar 7 11:00', 'meet'],
    ['tuesday 3pm EST', 'Tue Mar 10 21:00'],
    ['march 30 at 9:30', 'Mon Mar 30 09:30'],
    ['the day after tomorrow at 3pm', 'Sun Mar 8 15:00'],
    ['day after tomorrow', 'Mon Mar 9 09:00'],
    ['call Ann on the 3rd at 2pm', 'Fri Apr 3 14:00', 'call Ann'],
    ['call Ann at 3pm on the 15th of April', 'Wed Apr 15 15:00', 'call Ann'],
    ['visit from the 3rd to the 5th of April', 'Fri Apr 3 09:00', 'visit'],
    ['conference on the 3rd and 4th of April', 'Fri Apr 3 09:00', 'conference'],
    ['call mum on sunday', 'Sun Mar 8 09:00', 'call mum'],
    ['clean up this weekend', 'Sat Mar 7 09:00', 'clean up'],
    ['a week from monday', 'Mon Mar 16 09:00'],
    ['call Tom two weeks from friday at 3pm', 'Fri Mar 20 15:00', 'call Tom'],
    ['next week on tuesday call Ann', 'Tue Mar 10 09:00', 'call Ann'],
    ['remind me in an hour and a half to call Ann', 'Fri Mar 6 11:30', 'remind me to call Ann'],
    ['send weekly report friday at 3pm', 'Fri Mar 6 15:00', 'send weekly report'],
    ['tell each of them tomorrow', 'Mon Mar 9 09:00', 'tell each of them'],
    ['pay the invoice by friday', 'Fri Mar 13 09:00', 'pay the invoice'],
    ['file the report (april 12)', 'Sun Apr 12 09:00', 'file the report'],
    ['tomorrow: call Ann', 'Mon Mar 9 09:00', 'call Ann'],
    ['visit Ann in april', 'Wed Apr 1 09:00', 'visit Ann'],
    ['snooze for 2 hours', 'Fri Mar 6 12:00', 'snooze'],
    ['2 hours', 'Fri Mar 6 12:00'],
    ['april', 'Wed Apr 1 09:00'],
    ['book a 30 minute call with Ann', null],
    ['get a second opinion', null],
    ['sell a quarter to 5 investors', null],
    ['plan a day out with the kids', null],
    ['Ask April for the slides', null],
    ['buy sun cream', null],
    ['read the Sunday Times', null],
    ["send notes from tuesday's meeting", null],
    ['write a good morning message', null],
    ['call Ann early next week', 'Mon Mar 9 09:00', 'call Ann'],
    ['at the beginning of next week call Ann', 'Mon Mar 9 09:00', 'call Ann'],
    ['call Ann mid next week', 'Wed Mar 11 09:00', 'call Ann'],
    ['call Ann late next week at 3', 'Fri Mar 13 15:00', 'call Ann'],
    ['leave early next week', 'Fri Mar 13 09:00', 'leave early'],
    ['get up early next week', 'Fri Mar 13 09:00', 'get up early'],
    ['visit Ann at the beginning of april', 'Wed Apr 1 09:00', 'visit Ann'],
    ['visit Ann in mid-April', 'Wed Apr 15 09:00', 'visit Ann'],
    ['visit Ann late april 2027', 'Thu Apr 22 09:00', 'visit Ann'],
    ['visit Ann late next month', 'Mon Apr 6 09:00', 'visit Ann'],
    ['check stock at 9 on the first monday', null],
    ['the first monday in May', null],
    ['the first monday in May at 7pm', null],
    ['clinic last friday of january at noon', null],
    ['team, last friday of january, 18:30', null],
    ['at 1pm eat with Ann', 'Fri Mar 6 13:00', 'eat with Ann'],
    ['call Ms Sun at 4pm', 'Fri Mar 6 16:00', 'call Ms Sun'],
    ['read meters flats 5-8 monday', 'Mon Mar 9 09:00', 'read meters flats 5-8'],
    ['book meeting room 10-11 tomorrow', 'Sat Mar 7 10:00', 'book meeting room'],
    ['boiler man flat 3 8-10 tomorrow', 'Sat Mar 7 08:00', 'boiler man flat 3'],
    ['dentist on 12th', 'Thu Mar 12 09:00', 'dentist'],
    ['put a bed on 2nd floor', null],
    ['eye dr wed 3pm', 'Wed Mar 11 15:00', 'eye dr'],
    ['tomorrow 10 vet', 'Sat Mar 7 10:00', 'vet'],
    ['pay Tom 20 tomorrow', 'Mon Mar 9 09:00', 'pay Tom 20'],
    ['invoice INV-2026-03-11', null],
    ['send it to 12 May Street', null],
    ['tomorrow call Ann at 3pm', 'Sat Mar 7 15:00', 'call Ann at 3pm'],
    ['call Ann at 3pm about the flat tomorrow', 'Sat Mar 7 15:00', 'call Ann at 3pm about the flat'],
    ['remind me tomorrow about the 3pm call', 'Mon Mar 9 09:00', 'remind me about the 3pm call'],
    ['friday in two weeks', 'Fri Mar 20 09:00'],
    ['friday by 5pm', 'Fri Mar 6 17:00'],
    ['meet between 9am and 11am on thursday', 'Thu Mar 12 09:00', 'meet'],
    [
      'read https://blog.example/2026/12/30/post tomorrow',
      'Mon Mar 9 09:00',
      'read https://blog.example/2026/12/30/post',
    ],
    // A mention is blanked.
    ['ask for       tomorrow', 'Mon Mar 9 09:00', 'ask for'],
    ['set up 24/7 support', null],
    ['Windows 11 may fail, call IT', null],
  ],
  '2026-03-06T21:00:00+01:00 Europe/Paris': [
    ['call mum tonight', 'Fri Mar 6 22:00', 'call mum'],
    ['at 8', 'Sat Mar 7 08:00'],
    ['at half past 3', 'Sat Mar 7 15:30'],
    ['friday', 'Fri Mar 13 09:00'],
    ['pay rent today', 'Fri Mar 6 22:00', 'pay rent'],
  ],
  '2026-03-07T08:00:00+01:00 Europe/Paris': [
    ['pay rent today', 'Sat Mar 7 09:00', 'pay rent'],
    ['this weekend', 'Sat Mar 7 09:00'],
  ],
  '2026-03-11T12:00:00+01:00 Europe/Paris': [
    ['wednesday', 'Wed Mar 18 09:00'],
    ['pay rent today', 'Wed Mar 11 15:00', 'pay rent'],
    ['this morning', null],
  ],
  '2026-12-28T10:00:00+01:00 Europe/Paris': [
    ['tomorrow evening dinner with Ana at 7', 'Tue Dec 29 19:00', 'dinner with Ana at 7'],
    ['this afternoon call Tom at 4', 'Mon Dec 28 16:00', 'call Tom at 4'],
    ['tomorrow morning call Tom at 8:30', 'Tue Dec 29 08:30', 'call Tom at 8:30'],
    ['this evening write to Ana about lunch at 1pm', 'Mon Dec 28 20:00', 'write to Ana about lunch at 1pm'],
    ['call Tom this evening or tomorrow morning', 'Mon Dec 28 20:00', 'call Tom or tomorrow morning'],
    ['sat dinner with Leo at 8', 'Sat Jan 2 20:00', 'dinner with Leo at 8'],
    ['Party: order the cake on Tuesday at 8', 'Tue Dec 29 08:00', 'Party: order the cake'],
    ['wed send the deck', 'Wed Dec 30 09:00', 'send the deck'],
    ['sat down with Leo', null],
    ['SAT prep with Leo', null],
    ['log 14h for Tom', null],
    ['call 06.12.34.56.78', null],
    ['consent forms the day before monday', 'Sun Jan 3 09:00', 'consent forms'],
    ['consent forms Mrs Okafor day before 6 january', 'Tue Jan 5 09:00', 'consent forms Mrs Okafor'],
    ['fasting sheet the evening before thursday', 'Wed Dec 30 20:00', 'fasting sheet'],
    ['clinic thursday week 2pm', 'Thu Jan 7 14:00', 'clinic'],
    ['ring 020 7946 0958 14 jan 2pm', 'Thu Jan 14 14:00', 'ring 020 7946 0958'],
    ['club, first tuesday of february, 2 feb at 7pm', 'Tue Feb 2 19:00', 'club, first tuesday of february'],
    ['workshop first tuesday of february 2-4pm', null],
    ['pack the night before thursday at 9', 'Wed Dec 30 21:00', 'pack'],
    ['cancel trial the day before 3 march 2028', 'Thu Mar 2 09:00', 'cancel trial'],
    ['call Omar 070-174 06 12 tomorrow', 'Tue Dec 29 09:00', 'call Omar 070-174 06 12'],
    ['ring 44 80 00 08 on friday', 'Fri Jan 1 09:00', 'ring 44 80 00 08'],
    ['04-01-2027 10 call Tom', 'Thu Apr 1 10:00', 'call Tom'],
    ['04-01-27 10 call Tom', 'Thu Apr 1 10:00', 'call Tom'],
    ['2027-01-04 10-12 workshop', 'Mon Jan 4 09:00', '10-12 workshop'],
    ['Sun Li contract', null],
    ['send the deck tomorrow pm', 'Tue Dec 29 15:00', 'send the deck'],
    ['fri eve: call Tom', 'Fri Jan 1 20:00', 'call Tom'],
    ['tomorrow Eve comes', 'Tue Dec 29 09:00', 'Eve comes'],
    ['call Tom @4', 'Mon Dec 28 16:00', 'call Tom'],
    ['drinks fri 6ish', 'Fri Jan 1 18:00', 'drinks'],
    ['drinks fri eve 6', 'Fri Jan 1 18:00', 'drinks'],
    ['call Tom at half three tomorrow', 'Tue Dec 29 15:30', 'call Tom'],
    ['movie night tomorrow at 8', 'Tue Dec 29 20:00', 'movie night'],
    ['confirm dinner tomorrow at 10', 'Tue Dec 29 10:00', 'confirm dinner'],
    ['dinner with Ana tomorrow at 10', 'Tue Dec 29 22:00', 'dinner with Ana'],
    ['call Ana tomorrow at 10 about dinner', 'Tue Dec 29 10:00', 'call Ana about dinner'],
    ['call Tom end of this week', 'Fri Jan 1 09:00', 'call Tom'],
    ['run tomorrow morning 6', 'Tue Dec 29 06:00', 'run'],
    ['demo fri pm 2-3', 'Fri Jan 1 14:00', 'demo'],
    ['dentist 12 January, Tuesday 8:15', 'Tue Jan 12 08:15', 'dentist'],
    ['dentist the 12th, 8:15', 'Tue Jan 12 08:15', 'dentist'],
    ['read ch. 3-4 tonight', 'Mon Dec 28 20:00', 'read ch. 3-4'],
    ['finish task 5-6pm tomorrow', 'Tue Dec 29 17:00', 'finish task'],
    ['finish task 12 January', 'Tue Jan 12 09:00', 'finish task'],
    ['take 1/2 day off', null],
    ['gym 7-8 tomorrow', 'Tue Dec 29 07:00', 'gym'],
    ['party 10-12 tonight', 'Mon Dec 28 22:00', 'party'],
    ['call Tom about the 3/4 plan', null],
    ['chase invoice 1/2027', null],
    ['tomorrow afternoon around 4 call Tom', 'Tue Dec 29 16:00', 'call Tom'],
    ['tomorrow lunchtime call Tom', 'Tue Dec 29 12:00', 'call Tom'],
    ['tonight dinner 7.30', 'Mon Dec 28 19:30', 'dinner 7.30'],
    ['tomorrow pay Tom 12.30', 'Tue Dec 29 09:00', 'pay Tom 12.30'],
    ['dinner 7.30 friday', 'Fri Jan 1 19:30', 'dinner'],
    ['send it by EOD friday', 'Fri Jan 1 17:00', 'send it'],
    ['send it by the end of the day', 'Mon Dec 28 17:00', 'send it'],
    ['call Tom at one', 'Mon Dec 28 13:00', 'call Tom'],
    ['invite them one by one', null],
    ['call Tom in 1 hour and 30 minutes', 'Mon Dec 28 11:30', 'call Tom'],
    ['Move Ann from Tuesday to Thursday', null],
    ['reschedule Ann from 7 January to 14 January', null],
    ['Move Ann from 2pm to 4pm tomorrow', 'Tue Dec 29 09:00', 'Move Ann from 2pm to 4pm'],
    ['ask Ann whether Thursday at 4 suits her', null],
    ['confirm Friday 2pm with Ann tomorrow', 'Tue Dec 29 09:00', 'confirm Friday 2pm with Ann'],
    ['cancel the gym on friday', 'Fri Jan 1 09:00', 'cancel the gym'],
    ['move the call with Ann to Thursday at 3', null],
    ['see if Ann is free on Thursday', null],
    ['tell Ann the dinner is at 8 on Thursday', null],
    ['tell Ann tomorrow that the dinner is at 8', 'Tue Dec 29 09:00', 'tell Ann that the dinner is at 8'],
    ["call Ann if she hasn't paid by Thursday", 'Thu Dec 31 09:00', "call Ann if she hasn't paid"],
    ['send Ann the menu for the 9 January wedding', null],
    ['buy wine for Saturday dinner', null],
    ['pay the invoice of 12 December', null],
    ['pay the invoice of 12 December by Friday', 'Fri Jan 1 09:00', 'pay the invoice of 12 December'],
    ['deliver on Monday 28 December', 'Mon Dec 28 15:00', 'deliver'],
    ['wedding 9 January, 40 guests', 'Sat Jan 9 09:00', 'wedding , 40 guests'],
    ['send Ann the menu before 6 Jan', 'Wed Jan 6 09:00', 'send Ann the menu'],
    ['call Ann after 10:30', 'Mon Dec 28 10:30', 'call Ann'],
    ['delivery on Monday at 7.30', 'Mon Jan 4 07:30', 'delivery'],
    ['tasting 6th January 10-11', 'Wed Jan 6 10:00', 'tasting'],
    ['Ann is away from 5 Jan', 'Tue Jan 5 09:00', 'Ann is away'],
    ['print menus for the 2pm tasting', null],
    ['choir trip from 12 to 14 June', 'Sat Jun 12 09:00', 'choir trip'],
    ['choir rehearsal on Wednesday at 7', 'Wed Dec 30 19:00', 'choir rehearsal'],
    ['rehearsal on Saturday at 10', 'Sat Jan 2 10:00', 'rehearsal'],
    ["New Year's Eve party 8pm", 'Thu Dec 31 20:00', 'party 8pm'],
    ["call Ann on New Year's Day", 'Fri Jan 1 09:00', 'call Ann'],
    ["print New Year's Eve menus at 3", 'Mon Dec 28 15:00', "print New Year's Eve menus"],
    ['trip from april 3 to april 7', 'Sat Apr 3 09:00', 'trip'],
    ['sat lunch with Leo at 1', 'Sat Jan 2 13:00', 'lunch with Leo at 1'],
    ['call Tom for 30 minutes tomorrow at 3', 'Tue Dec 29 15:00', 'call Tom for 30 minutes'],
    ['call Tom tomorrow 15h30', 'Tue Dec 29 15:30', 'call Tom'],
    ['call Tom in 1h30', 'Mon Dec 28 11:30', 'call Tom'],
    ['call Tom in 3 wks', 'Mon Jan 18 09:00', 'call Tom'],
    ['viewing at 5 Beech Close tomorrow at 4', 'Tue Dec 29 16:00', 'viewing at 5 Beech Close'],
    ['viewing at 5 Old Mill Lane on Thursday at 10', 'Thu Dec 31 10:00', 'viewing at 5 Old Mill Lane'],
    ['meet Ann at 9 church lane friday at 3', 'Fri Jan 1 15:00', 'meet Ann at 9 church lane'],
    ['photos at 8 Oakwood on Thursday at 2pm', 'Thu Dec 31 14:00', 'photos at 8 Oakwood'],
    ['drop brochure tomorrow 12 Hill View', 'Tue Dec 29 09:00', 'drop brochure 12 Hill View'],
    ['meet the Hendersons tomorrow at 5 Beech Close', 'Tue Dec 29 09:00', 'meet the Hendersons at 5 Beech Close'],
    ['board up at 14 Elm Close by friday', 'Fri Jan 1 09:00', 'board up at 14 Elm Close'],
    ['viewing tomorrow 10:30 Elm Street', 'Tue Dec 29 10:30', 'viewing Elm Street'],
    ['tomorrow at 3 Ann Green', 'Tue Dec 29 15:00', 'Ann Green'],
    ["call Tom in 3 weeks' time", 'Mon Jan 18 09:00', 'call Tom'],
    ["call Tom in a week's time re the flat", 'Mon Jan 4 09:00', 'call Tom re the flat'],
    ['prepare the forecast w/c 4 January', 'Mon Jan 4 09:00', 'prepare the forecast'],
    ['call Tom at 1845 tomorrow', 'Tue Dec 29 18:45', 'call Tom'],
    ['taxi at 0600 on 7 January', 'Thu Jan 7 06:00', 'taxi'],
    ['look at 2025 figures tomorrow', 'Tue Dec 29 09:00', 'look at 2025 figures'],
    ['demo fri 14-15h', 'Fri Jan 1 14:00', 'demo'],
    ['work 2-3h tomorrow', 'Tue Dec 29 09:00', 'work 2-3h'],
    ['call Tom friday week', 'Fri Jan 8 09:00', 'call Tom'],
    ['call Tom firday at 3', 'Fri Jan 1 15:00', 'call Tom'],
    ['call Tom 7pm sun about the flat', 'Sun Jan 3 19:00', 'call Tom about the flat'],
    ['the 7th in the evening call Tom', 'Thu Jan 7 20:00', 'call Tom'],
    ['demo 15 jan 10 - 11', 'Fri Jan 15 10:00', 'demo'],
    ['demo the 4th 10am', 'Mon Jan 4 10:00', 'demo'],
    ['call Tom 7th at 4pm', 'Thu Jan 7 16:00', 'call Tom'],
    ['demo 4 jan 11-12', 'Mon Jan 4 11:00', 'demo'],
    ['demo 15 jan 11-12', 'Fri Jan 15 11:00', 'demo'],
    ['demo 15 jan 10 to 11', 'Fri Jan 15 10:00', 'demo'],
    ['demo 15 january 14', 'Fri Jan 15 14:00', 'demo'],
    ['demo at 10 jan 15', 'Fri Jan 15 10:00', 'demo'],
    ['renew passport 5 march 28', 'Sun Mar 5 09:00', 'renew passport'],
    ['pay the invoice of 12 march 19', null],
    ['trip jan 10 to 15', 'Sun Jan 10 09:00', 'trip'],
    ['demo on 5.1. at 10', 'Tue Jan 5 10:00', 'demo'],
    ['demo 15.01. 10:00', 'Fri Jan 15 10:00', 'demo'],
    ['demo on 8.1.2027 at 10', 'Fri Jan 8 10:00', 'demo'],
    ['ring Mette on 5. January at 15:00', 'Tue Jan 5 15:00', 'ring Mette'],
    ['board meeting 12. Feb 19:00', 'Fri Feb 12 19:00', 'board meeting'],
    ['book the house 12. May', 'Wed May 12 09:00', 'book the house'],
    ['clean room 3. May be late', null],
    ['pay Tom 12.5.', null],
    ['demo the 15th 2-3pm', 'Fri Jan 15 14:00', 'demo'],
    ['demo jan 4 10-11:30', 'Mon Jan 4 10:00', 'demo'],
    ['call Tom tommorow at 3', 'Tue Dec 29 15:00', 'call Tom'],
    ['call Tom wensday 3pm', 'Wed Dec 30 15:00', 'call Tom'],
    ['call Tom thurs 4', 'Thu Dec 31 16:00', 'call Tom'],
    ['monday 7 concrete delivery', 'Mon Jan 4 07:00', 'concrete delivery'],
    ['tomorrow 3 call Tom', 'Tue Dec 29 15:00', 'call Tom'],
    ['friday 2 PT appointment', 'Fri Jan 1 09:00', '2 PT appointment'],
    ['fri 8 bring samples', 'Fri Jan 1 08:00', 'bring samples'],
    ['friday 4 new trees arrive', 'Fri Jan 1 09:00', '4 new trees arrive'],
    ['friday 2 hour meeting', 'Fri Jan 1 09:00', '2 hour meeting'],
    ['friday 9 weekly meeting', 'Fri Jan 1 09:00', '9 weekly meeting'],
    ['friday 3 delivery vans arrive', 'Fri Jan 1 09:00', '3 delivery vans arrive'],
    ['prepare the friday 9 meeting', null],
    ['call Tom friday 8th', 'Fri Jan 8 09:00', 'call Tom'],
    ['lunch friday the 8th at 12:30', 'Fri Jan 8 12:30', 'lunch'],
    ['eat with Tom on thursday the 14th of january', 'Thu Jan 14 09:00', 'eat with Tom'],
    ['send it by the end of the week', 'Fri Jan 1 09:00', 'send it'],
    ['send it by the end of next week', 'Fri Jan 8 09:00', 'send it'],
  ],
  '2026-12-28T10:00:00-05:00 America/New_York': [
    ['Ring Gil at 9am London time tomorrow', 'Tue Dec 29 04:00', 'Ring Gil'],
    ['Ring Gil at 9 tomorrow London time', 'Tue Dec 29 04:00', 'Ring Gil'],
    ['tomorrow ring Gil at 9am London time', 'Tue Dec 29 04:00', 'ring Gil at 9am London time'],
    ['call the hotel in Tokyo tomorrow at 3pm Tokyo time', 'Tue Dec 29 01:00', 'call the hotel in Tokyo'],
    // Summer time has begun in New York, but not in London.
    ['ring Gil on 15 March at 9:30 (UK time)', 'Mon Mar 15 05:30', 'ring Gil'],
    ['ring Gil on 15 June at 10 são paulo time', 'Tue Jun 15 09:00', 'ring Gil'],
    ['ring Gil at 8 Los Angeles time', 'Mon Dec 28 11:00', 'ring Gil'],
    ['ring Gil friday 2-3pm (US Pacific Standard Time)', 'Fri Jan 1 17:00', 'ring Gil'],
    ['ring Gil 3pm east coast time', 'Mon Dec 28 15:00', 'ring Gil'],
    ['see Paris at 9', 'Tue Dec 29 09:00', 'see Paris'],
    ['call Jordan at 5 time permitting', 'Mon Dec 28 17:00', 'call Jordan time permitting'],
    ['at 3pm this time call Paris', 'Mon Dec 28 15:00', 'this time call Paris'],
    ['bake at 5pm Christmas time', 'Mon Dec 28 17:00', 'bake Christmas time'],
  ],
  '2026-01-31T10:00:00-08:00 America/Los_Angeles': [
    ['in a month', 'Sat Feb 28 09:00'],
    ['next month', 'Sat Feb 28 09:00'],
    ['on the 31st', 'Tue Mar 31 09:00'],
  ],
  '2026-03-28T17:30:00+01:00 Europe/Berlin': [['call Tom at 3pm GMT', 'Sun Mar 29 17:00', 'call Tom']],
  '2026-03-06T15:30:00+01:00 Europe/Berlin': [['call Tom at 3pm GMT', 'Fri Mar 6 16:00', 'call Tom']],
  '2026-03-28T23:30:00+01:00 Europe/Berlin': [
    ['in 3 hours', 'Sun Mar 29 03:30'],
    ['tomorrow morning', 'Sun Mar 29 09:00'],
  ],
  '2026-10-24T23:30:00+02:00 Europe/Berlin': [['in 3 hours', 'Sun Oct 25 02:30']],
  '2026-03-07T04:00:00+13:00 Pacific/Auckland': [
    ['3pm EST', 'Sat Mar 7 09:00'],
    ['tomorrow at 9am', 'Sun Mar 8 09:00'],
  ],
}

afterEach(() => {
  vi.unstubAllEnvs()
})

test.each(['UTC', 'Europe/Berlin', 'America/Los_Angeles', 'Pacific/Auckland'])(
  'sentences are read alike on a computer in %s',
  async systemZone => {
    vi.stubEnv('TZ', systemZone)
    expect(new Intl.DateTimeFormat().resolvedOptions().timeZone).toBe(systemZone)
    for (const [moment, sentences] of Object.entries(SENTENCES)) {
      const [now, tz] = moment.split(' ') as [string, string]
      const read = await Promise.all(sentences.map(([typed]) => readSentence(typed, new Date(now), tz)))
      expect({ moment, read }).toEqual({ moment, read: sentences })
    }
  },
)

async function readSentence(typed: string, now: Date, tz: string): Promise<Sentence> {
  const found = (await detectTemporals(typed, { now, tz })).find(({ surfaceHints }) => surfaceHints.taskable)
  if (!found?.at) return [typed, null]
  const { offset, length } = found.raw
  const rest = `${typed.slice(0, offset)}${typed.slice(offset + length)}`.replace(/\s+/g, ' ').trim()
  const due = formatInTz(found.at, tz, 'EEE MMM d HH:mm')
  return rest ? [typed, due, rest] : [typed, due]
}

const TASKS =
  `Ask April for the slides; email Sun Li; buy sun cream; get a second opinion; book a 30 minute call with Ann
  pay Tom $12.50; pay 350 euros; call 07911 123456; call +1 415 555 2671; release v2.10; upgrade to macOS 15.2
  send it to 12 May Street; buy 1/2 kg of clay; find a waltz in 3/4 for Mia; sell the bike at 1500; read the Sunday Times; talk to Ann about the budget; check in with Tom; drop by; log in
  order 12 roses; review PR #45; prepare tuesday's standup; send the weekly report; 1:1 with Ann; look at 3 flats
  plan movie night; read chapter 12; work late; write to ann@may.example`.split(/;|\n/)
const DATES = {
  tonight: 'Fri 20:00',
  tomorrow: 'Mon 09:00',
  'tomorrow at 3pm': 'Sat 15:00',
  'by monday': 'Mon 09:00',
  'at 3': 'Fri 15:00',
  'at half past 3': 'Fri 15:30',
  'in 2 hours': 'Fri 12:00',
  'in the evening': 'Fri 20:00',
  'on april 12': 'Sun 09:00',
  'in may': 'Fri 09:00',
  'a week from monday': 'Mon 09:00',
  'on the 14th': 'Sat 09:00',
}

test.each(Object.entries(DATES))(
  '"%s" is found behind and before any task, which keeps its words',
  async (date, due) => {
    for (const task of TASKS.map(line => line.trim())) {
      const found = await Promise.all([
        readSentence(`${task} ${date}`, FRIDAY, PARIS),
        readSentence(`remind me ${date} to ${task}`, FRIDAY, PARIS),
      ])
      const [day, time] = due.split(' ')
      const isDue = expect.stringMatching(new RegExp(`^${day} .* ${time}$`))
      expect(found.map(([, ...read]) => read)).toEqual([
        [isDue, task],
        [isDue, `remind me to ${task}`],
      ])
    }
  },
)

const DAYS = {
  tomorrow: 'Sat Mar 7',
  'the day after tomorrow': 'Sun Mar 8',
  monday: 'Mon Mar 9',
  'next tuesday': 'Tue Mar 10',
  'in two weeks': 'Fri Mar 20',
  'a week from monday': 'Mon Mar 16',
  'friday 20th': 'Fri Mar 20',
  'on the 20th': 'Fri Mar 20',
  'on march 20': 'Fri Mar 20',
  '20 march': 'Fri Mar 20',
  'on 3/20': 'Fri Mar 20',
}
const HOURS = {
  'at 3': '15:00',
  '10:30': '10:30',
  '3-4pm': '15:00',
  'at half past 3': '15:30',
  'at 3 in the afternoon': '15:00',
  'at 8 in the evening': '20:00',
  'in the afternoon': '15:00',
  'in the evening': '20:00',
}

test.each(Object.entries(DAYS))('"%s" is joined with the hour before, behind and apart from it', async (day, date) => {
  const sentences = Object.entries(HOURS).flatMap(([hour, time]): Sentence[] => [
    [`call Ann ${day} ${hour}`, `${date} ${time}`, 'call Ann'],
    [`call Ann ${hour} ${day}`, `${date} ${time}`, 'call Ann'],
    [`${day} ${hour} call Ann`, `${date} ${time}`, 'call Ann'],
    [`${day} call Ann ${hour}`, `${date} ${time}`, `call Ann ${hour}`],
  ])
  sentences.push(
    [`${day} in the evening call Ann at 7.30`, `${date} 19:30`, 'call Ann at 7.30'],
    [`call Ann at 7.30 ${day} in the evening`, `${date} 19:30`, 'call Ann'],
  )
  expect(await Promise.all(sentences.map(([typed]) => readSentence(typed, FRIDAY, PARIS)))).toEqual(sentences)
})

test('a day stands before its month where the language writes it so', async () => {
  const read = (text: string) => detect(text, { language: 'en-GB' })
  expect(await read('review 5/4 at 14:30')).toMatchObject([{ at: '2026-04-05T12:30:00.000Z' }])
  expect(await read('VAT return by 7/4/2026')).toMatchObject([{ at: '2026-04-07T07:00:00.000Z' }])
  expect(await read('VAT return 07-04-2026')).toMatchObject([{ at: '2026-04-07T07:00:00.000Z' }])
  expect(await read('VAT return 2026-04-07')).toMatchObject([{ at: '2026-04-07T07:00:00.000Z' }])
  expect(await read('review 5.4.2026')).toMatchObject([{ at: '2026-04-05T07:00:00.000Z' }])
})

test('respectWeekends leaves a date on its weekend', async () => {
  expect(await detect('saturday', { respectWeekends: true, defaultHour: 8 })).toMatchObject([
    { at: '2026-03-07T07:00:00.000Z' },
  ])
  expect(await detect('  nothing to see  ')).toEqual([])
})

const labels = (times: { label: string }[]) => times.map(({ label }) => label)

test('quick times that are over are not offered', () => {
  const late = new Date('2026-03-07T22:00:00+01:00')
  expect(labels(buildQuickTimes(FRIDAY, PARIS))).toHaveLength(6)
  expect(labels(buildQuickTimes(late, PARIS))[0]).toBe('Tomorrow morning')
  expect(labels(buildMailQuickTimes(late, PARIS))).toEqual(['Tomorrow morning', 'Next week', 'Next month'])
  const weekend = buildQuickTimes(late, PARIS).find(({ label }) => label === 'This weekend')!
  expect(weekend).toMatchObject({ at: new Date('2026-03-14T09:00:00+01:00'), hint: 'Sat 9:00 AM' })
})

test('fmtDayTime names the days around today, else the weekday, also before a night when clocks change', () => {
  const now = new Date('2026-03-28T23:30:00+01:00')
  const told = [
    '2026-03-27T23:45:00+01:00',
    '2026-03-28T23:45:00+01:00',
    '2026-03-29T09:00:00+02:00',
    '2026-03-30T09:00:00+02:00',
  ]
  expect(told.map(at => fmtDayTime(new Date(at), now, PARIS))).toEqual([
    'Yesterday 11:45 PM',
    'Today 11:45 PM',
    'Tomorrow 9:00 AM',
    'Mon 9:00 AM',
  ])
})
