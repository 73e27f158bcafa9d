/**
 * Keeps the wording of the linking steps in one constant. On the desktop title is there for screen
 * readers alone, and lede is what the eye meets first; foot and phoneFoot are alternatives for the
 * two variants. The titles in checks double as React keys, so they have to differ.
 */
export const IMESSAGE_COPY = {
  title: 'Link iMessage',
  lede: 'zenqo links your iMessage so Qiro is one text away.',
  checks: [
    { title: 'Secure', line: 'Linked with a one-time code, sent only to your thread with Qiro.' },
    { title: 'Private', line: 'Qiro reads only what you text it. Your other conversations stay on your iPhone.' },
    { title: 'Limited access', line: 'Qiro texts from its own number. It never messages anyone as you.' },
  ],
  label: 'iMessage number',
  cta: 'Text Qiro',
  foot: 'Needs an iPhone with iMessage.',
  phoneFoot: 'Opens Messages with “Hey Qiro!” ready to send.',
  scanTitle: 'Scan with your iPhone.',
  scanLine: 'Text Qiro from your iMessage. You’ll receive an OTP.',
  waiting: 'Waiting for your text…',
  codeTitle: 'Enter your OTP.',
  /** For the sheet's opener to show once it is done. */
  linked: 'iMessage linked. Save the number as Qiro.',
}
