import { type MailboxMessage, mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'

export const ME = new Set(['me@x.example'])

/** "Ann Bob" is Ann <ann@x.example> and Bob <bob@x.example>. */
export const people = (names: string) =>
  (names.match(/\S+/g) ?? []).map(name => ({ email: `${name.toLowerCase()}@x.example`, name }))

export function testMail(from: string, to: string, cc = '', rest: Partial<MailboxMessage> = {}): MailboxMessage {
  const [sender] = people(from)
  return {
    ...mailboxMessageDisplay({ id: `${from} to ${to}` })!,
    fromEmail: sender?.email ?? null,
    fromName: sender?.name ?? null,
    toRecipients: people(to),
    ccRecipients: people(cc),
    ...rest,
  }
}
