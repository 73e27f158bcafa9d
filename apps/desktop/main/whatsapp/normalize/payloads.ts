// The parts of WhatsApp's protocol records that the capture reads. Any member can be missing or null.

type Loose<Members> = { [Name in keyof Members]?: Members[Name] | null | undefined }
/** A number, or the client's 64-bit integer object. */
type Numeric = number | { toString(): string }

/** The account's own addresses without their device suffix; null until the client knows them. */
export interface OwnIdentity {
  jid: string | null
  lid: string | null
}

type MessageKey = Loose<{
  remoteJid: string
  id: string
  fromMe: boolean
  participant: string
  remoteJidAlt: string
  participantAlt: string
}>

type Envelope = Loose<{ message: MessageContent }>

export type MessageContent = Loose<{
  ephemeralMessage: Envelope
  viewOnceMessage: Envelope
  viewOnceMessageV2: Envelope
  viewOnceMessageV2Extension: Envelope
  documentWithCaptionMessage: Envelope
  editedMessage: Envelope
  conversation: string
  extendedTextMessage: Loose<{ text: string; contextInfo: Loose<{ stanzaId: string }> }>
  imageMessage: Loose<{ caption: string }>
  videoMessage: Loose<{ caption: string }>
  audioMessage: object
  documentMessage: Loose<{ caption: string; fileName: string }>
  stickerMessage: object
  reactionMessage: Loose<{ text: string }>
  protocolMessage: Loose<{ editedMessage: MessageContent }>
  pollCreationMessage: object
  pollCreationMessageV2: object
  pollCreationMessageV3: object
  locationMessage: object
  liveLocationMessage: object
  contactMessage: object
  contactsArrayMessage: object
}>

export type MessageRecord = Loose<{
  key: MessageKey
  message: MessageContent
  /** In seconds. */
  messageTimestamp: Numeric
  pushName: string
  participant: string
  messageStubType: number
  /** In a history, where reactions have no events of their own. */
  reactions: Reaction[]
}>

export type MessageChange = Loose<{
  key: MessageKey
  update: Loose<{ messageStubType: number; message: MessageContent; status: number }>
}>

export type MessageDeletion = { keys: MessageKey[] } | { jid: string }

/** The key tells who reacted. */
type Reaction = Loose<{ key: MessageKey; text: string; senderTimestampMs: Numeric }>

/** The outer key is that of the message reacted to. */
export type ReactionEntry = Loose<{ key: MessageKey; reaction: Reaction }>

export type ChatRecord = Loose<{ id: string; name: string; unreadCount: Numeric }>

/** `name` is what the user saved, `notify` what the contact calls itself. */
export type ContactRecord = Loose<{ id: string; lid: string; phoneNumber: string; name: string; notify: string }>

export type Participant = Loose<{ id: string; phoneNumber: string; admin: string }>

export type GroupRecord = Loose<{
  id: string
  subject: string
  desc: string
  ephemeralDuration: Numeric
  participants: Participant[]
}>

export type ParticipantsChange = Loose<{ id: string; action: string; participants: Participant[] }>
