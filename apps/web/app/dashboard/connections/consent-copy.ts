import type { ConsentKind } from './kinds.ts'

export interface ConsentCopy {
  lede: string
  /** The promises, each a heading and a body. */
  checks: readonly (readonly [string, string])[]
  cta: string
  foot?: string
  /** Follows the foot. `href` is a path of the website. */
  link?: { label: string; href: string }
  waitTitle: string
  waitBody: string
}

const GRANTED_ACCESS = ['Your access', 'Qiro uses the access you grant on the app’s consent screen.'] as const

const mail = (provider: string): ConsentCopy => ({
  lede: 'zenqo reads your mail and calendar to power its networking intelligence.',
  checks: [
    ['Mail and calendar', 'Sync your relationship context.'],
    ['A calmer inbox', 'On your request, Qiro curates an inbox experience & manages your agenda.'],
    ['Agentic Safety', 'Even via call or text, Qiro cannot take actions that leave you unless approved via Face ID.'],
  ],
  cta: `Connect ${provider}`,
  foot: 'Your information is held privately & securely in the EU.',
  waitTitle: `Waiting for ${provider}`,
  waitBody: `Finish signing in to ${provider} in the new window.`,
})

/** As the Mac application says it. */
const COPY: Record<ConsentKind, ConsentCopy> = {
  gmail: mail('Google'),
  outlook: mail('Microsoft'),
  contacts: {
    lede: 'zenqo syncs your iOS Contacts seamlessly.',
    checks: [
      ['Secure', 'Your contacts are imported locally & held privately & securely in the EU.'],
      ['Private', 'Everything happens on your iPhone. zenqo never shares your contacts with anyone.'],
      ['Limited access', 'Connecting never adds, edits or deletes a contact, or messages anyone.'],
    ],
    cta: 'Got it',
    foot: 'iOS Contacts connects from the zenqo app on your iPhone.',
    waitTitle: 'Connect on your iPhone',
    waitBody: 'Open Integrations in the zenqo iPhone app.',
  },
  linkedin: {
    lede: 'zenqo syncs your LinkedIn network seamlessly.',
    checks: [
      ['Secure', 'Your network is imported locally & held privately & securely in the EU.'],
      ['Private', 'Everything happens in this browser. zenqo never has access to your username or password.'],
      ['Limited access', 'zenqo never adds a connection, sends a message, posts or reacts on your behalf.'],
    ],
    cta: 'Connect LinkedIn',
    foot: 'By connecting you agree to our ',
    link: { label: 'privacy policy', href: '/privacy' },
    waitTitle: 'Waiting for LinkedIn',
    waitBody: 'Finish signing in to LinkedIn in the new window.',
  },
  notion: {
    lede: 'Qiro can work with your pages and databases when you ask.',
    checks: [
      ['Secure', 'You sign in on Notion’s own page. zenqo never has access to your password.'],
      ['Private', 'Only the pages you choose to share are visible to zenqo.'],
      GRANTED_ACCESS,
    ],
    cta: 'Connect Notion',
    foot: 'Notion will ask which pages to share next.',
    waitTitle: 'Waiting for Notion',
    waitBody: 'Pick the pages to share in the Notion window.',
  },
  slack: {
    lede: 'Qiro can find what was said in your DMs and channels when you ask.',
    checks: [
      ['Secure', 'You approve access on Slack’s own page. zenqo never has access to your password.'],
      ['Private', 'Only conversations you can already see in Slack, nothing more.'],
      ['Your access', 'Qiro uses the access you grant. Messages sent as you need your approval.'],
    ],
    cta: 'Connect Slack',
    foot: 'Slack will show the exact permissions next.',
    waitTitle: 'Waiting for Slack',
    waitBody: 'Approve access in the Slack window.',
  },
  granola: {
    lede: 'Qiro can pull up your meeting notes and transcripts when you ask.',
    checks: [
      ['Secure', 'You sign in on Granola’s own page. zenqo never has access to your password.'],
      ['Private', 'Only the notes and transcripts you can see in Granola.'],
      GRANTED_ACCESS,
    ],
    cta: 'Connect Granola',
    foot: 'Granola will ask you to sign in next.',
    waitTitle: 'Waiting for Granola',
    waitBody: 'Finish signing in to Granola in the new window.',
  },
  whatsapp: {
    lede: 'zenqo syncs your WhatsApp chats with your network to power its networking intelligence.',
    checks: [
      ['Secure', 'Linking happens via QR scan in WhatsApp › Linked devices, end-to-end on your Mac.'],
      ['Private', 'Only with contacts who match your network, to sync when you last spoke and what about.'],
      ['Limited access', 'Actions, other chats, photos, files and voice notes are never touched.'],
    ],
    cta: 'Connect WhatsApp',
    waitTitle: 'Waiting for your phone',
    waitBody: 'Scan the code with WhatsApp on your phone.',
  },
}

const IN_BROWSER: Partial<Record<ConsentKind, Partial<ConsentCopy>>> = {
  linkedin: { waitBody: 'Finish in the zenqo extension window.' },
  whatsapp: { cta: 'Get the Mac app', foot: 'WhatsApp connects from the zenqo app on your Mac.' },
}

export const consentCopy = (kind: ConsentKind, onMac: boolean): ConsentCopy => ({
  ...COPY[kind],
  ...(!onMac && IN_BROWSER[kind]),
})
