import { HOUR_MS, workingMomentBefore } from '../../../sample/world/moments.ts'
import { createRandom } from '../../../sample/world/random.ts'
import { ID_EPOCH } from '../../../sample/world/threads.ts'
import type { World } from '../../../sample/world/world.ts'
import { paragraphs } from './bodies.ts'
import { ownParty, partyOf, PERSONAL, type SampleConversation, type SampleMail } from './model.ts'

export interface MailSketch
  extends Partial<Omit<SampleMail, 'files' | 'from' | 'words'>>, Pick<SampleMail, 'from' | 'words'> {
  /** Working hours before now. */
  hoursAgo: number
  /** File names; a pair adds the Content-ID of an inline image. */
  files?: readonly (string | readonly [name: string, contentId: string])[]
}

export type Author = ReturnType<typeof createAuthor>

/** Writes single conversations by hand, and fills in what their sketches leave out. */
export function createAuthor({ seed, now, owner, close }: World) {
  const random = createRandom(`${seed} written mail`)
  const me = ownParty(owner, owner.work)

  function mail({ hoursAgo, files = [], ...sketch }: MailSketch): SampleMail {
    return {
      id: random.uuidAt(ID_EPOCH - hoursAgo * HOUR_MS),
      providerId: random.hex(16),
      headerId: `<${random.hex(20)}@${sketch.from.email.split('@')[1]}>`,
      sentAt: workingMomentBefore(now, hoursAgo * HOUR_MS),
      to: [me],
      folder: sketch.from === me ? 'sent' : 'inbox',
      text: sketch.words,
      html: paragraphs(sketch.words),
      files: files.map(file => ({
        id: random.uuid(),
        ...(typeof file === 'string' ? { name: file } : { name: file[0], contentId: file[1] }),
      })),
      ...sketch,
    }
  }

  function conversation(
    subject: string,
    sketches: readonly MailSketch[],
    rest: Partial<SampleConversation> = {},
  ): SampleConversation {
    const id = random.uuidAt(ID_EPOCH - sketches.at(-1)!.hoursAgo * HOUR_MS)
    return {
      ids: { id, providerId: random.hex(16) },
      account: owner.work,
      subject,
      companyId: sketches.find(({ from }) => from.companyId)?.from.companyId,
      mails: sketches.map(mail),
      verdict: PERSONAL,
      ...rest,
    }
  }

  return { now, owner, me, conversation, person: (index: number) => partyOf(close[index % close.length]!) }
}
