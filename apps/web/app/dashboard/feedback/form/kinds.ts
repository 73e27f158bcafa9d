import type { FeedbackKind } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'

export const FEEDBACK_KINDS = [
  {
    id: 'broken',
    label: 'Something is broken',
    short: 'Broken',
    title: 'What broke?',
    lede: 'zenqo is in early access and you are among the first. Tell us what broke.',
    placeholder: 'Qiro said it could do X on call but didn’t.',
    sentTitle: 'Sent. Thank you.',
    sentBody: 'If we need a detail we will email you. You can keep using zenqo.',
  },
  {
    id: 'idea',
    label: 'Request a feature',
    short: 'Idea',
    title: 'Your taste matters.',
    lede: 'You use zenqo differently than we imagined. Tell us what it should do.',
    placeholder: 'If I’m skydiving, Qiro should be able to find anyone on earth before I land.',
    sentTitle: 'Your idea is sent. Thank you.',
    sentBody: 'Your idea is with the zenqo team. We cannot promise a date.',
  },
  {
    id: 'other',
    label: 'Something else',
    short: 'Else',
    title: 'Tell us anything.',
    lede: 'Anything you want us to know. Confusion, a sentence that reads wrong.',
    placeholder: 'Qiro said it could manage anything in my day, now I’m hooked.',
    sentTitle: 'Sent. Thank you.',
    sentBody: 'Your feedback is with the zenqo team. Thank you for telling us.',
  },
] as const

export const describeKind = (kind: FeedbackKind) => FEEDBACK_KINDS.find(({ id }) => id === kind) ?? FEEDBACK_KINDS[0]
