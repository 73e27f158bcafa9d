import type { Circular } from '../../../sample/world/circulars.ts'
import type { Message, Thread } from '../../../sample/world/threads.ts'

interface Body {
  text: string
  html: string
}

/** What a mail program would have sent: the words, and below them the mail that they answer. */
export function writeBody(thread: Thread, index: number, nameOf: (message: Message) => string): Body {
  const message = thread.messages[index]!
  if (thread.from.kind === 'circular') return { text: message.text, html: layOut(thread.from.circular) }
  const answered = index > 0 ? thread.messages[index - 1]! : null
  if (!answered) return { text: message.text, html: paragraphs(message.text) }
  const earlier = writeBody(thread, index - 1, nameOf)
  const introduction = `On ${new Date(answered.sentAt).toUTCString().slice(0, 22)}, ${nameOf(answered)} wrote:`
  return {
    text: `${message.text}\n\n${introduction}\n${earlier.text.replace(/^/gm, '> ')}`,
    html: `${paragraphs(message.text)}<div class="gmail_quote"><div class="gmail_attr">${escape(introduction)}</div><blockquote class="gmail_quote" style="margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex">${earlier.html}</blockquote></div>`,
  }
}

export function paragraphs(text: string) {
  const html = text.split('\n\n').map(paragraph => `<p>${escape(paragraph).replaceAll('\n', '<br>')}</p>`)
  return `<div dir="ltr">${html.join('')}</div>`
}

function layOut({ fromName, fromEmail, sections, link }: Circular) {
  const site = `https://${fromEmail.split('@')[1]}`
  const rows = sections.map(
    ([heading, text]) =>
      `<tr><td style="padding:0 32px 24px"><h2 style="margin:0 0 8px;font:600 18px Georgia,serif;color:#1f2d3a">${escape(heading)}</h2><p style="margin:0;font:15px/1.5 Arial,sans-serif;color:#44505c">${escape(text)}</p></td></tr>`,
  )
  return `<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="background:#eef1f4"><tr><td align="center" style="padding:24px"><table role="presentation" width="560" cellpadding="0" cellspacing="0" style="background:#fff;border-radius:8px"><tr><td style="padding:28px 32px;font:600 14px Arial,sans-serif;color:#2b6777">${escape(fromName)}</td></tr>${rows.join('')}<tr><td style="padding:0 32px 32px"><a href="${site}${link.path}" style="display:inline-block;padding:10px 18px;background:#2b6777;color:#fff;border-radius:6px;font:600 14px Arial,sans-serif;text-decoration:none">${escape(link.label)}</a></td></tr></table><p style="font:12px Arial,sans-serif;color:#7b8794"><a href="${site}/unsubscribe" style="color:#7b8794">Unsubscribe</a></p></td></tr></table>`
}

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
