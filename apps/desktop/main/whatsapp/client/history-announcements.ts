import type * as Baileys from 'baileys'
import type { WhatsAppLogger } from '../logger.ts'

type HistoryPart = Pick<Baileys.proto.Message.IHistorySyncNotification, 'syncType' | 'chunkOrder'>

interface StoredCredentials extends Baileys.AuthenticationCreds {
  /** Encoded messages, by the part of the history that they announce. */
  announcedHistory?: Record<string, Uint8Array>
}

const keyOf = ({ syncType, chunkOrder }: HistoryPart) => `${syncType}:${chunkOrder}`

/** The file is gone. After any other failure the next connection tries again. */
function isRefusal(error: unknown) {
  const status = error instanceof Error && 'output' in error && Object(error.output).statusCode
  return status >= 400 && status < 500
}

/**
 * WhatsApp announces each part of a history once, and the client acknowledges that before it downloads the part. This
 * keeps the announcement with the login until the download is done, and repeats it at the next connection otherwise.
 */
export function keepHistoryAnnouncements(
  client: typeof Baileys,
  socket: Baileys.WASocket,
  creds: StoredCredentials,
  logger: WhatsAppLogger,
) {
  const waiting = (creds.announcedHistory ??= {})
  const interrupted = Object.keys(waiting)
  const save = () => creds.me && socket.ev.emit('creds.update', { me: creds.me })

  async function repeatInterrupted() {
    for (const key of interrupted.splice(0)) {
      const announcement = waiting[key]
      if (!announcement) continue
      try {
        await socket.upsertMessage(client.proto.WebMessageInfo.decode(announcement) as Baileys.WAMessage, 'append')
      } catch (err) {
        logger.warn({ err }, 'whatsapp history download failed')
        if (!isRefusal(err)) continue
      }
      delete waiting[key]
      save()
    }
  }

  socket.ev.on('messages.upsert', ({ messages }) => {
    for (const message of messages) {
      const part = message.key.fromMe && message.message && client.getHistoryMsg(message.message)
      if (!part) continue
      waiting[keyOf(part)] = client.proto.WebMessageInfo.encode(message).finish()
      save()
    }
  })
  socket.ev.on('messaging-history.set', part => {
    delete waiting[keyOf(part)]
    save()
  })
  socket.ev.on('connection.update', ({ connection }) => {
    if (connection === 'open') void repeatInterrupted()
  })
}
