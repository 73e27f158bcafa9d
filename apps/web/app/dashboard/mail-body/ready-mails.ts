import { systemTime } from '@zenqo/contracts/time.ts'
import { pageStorage } from '@zenqo/ui/appearance/page-storage.ts'
import { createIdlePreparation, whenIdleIn } from './looks/idle-preparation.ts'
import { createLookMemory } from './looks/look-memory.ts'
import { createReadyCache } from './looks/ready-cache.ts'

// One of each for the life of the page.
const memory = createLookMemory(pageStorage(), systemTime)
const cache = createReadyCache(memory, systemTime)

export const { mailHeightMemory, rememberMailLook, rememberedMailLook } = memory
export const { peekReadyMail, readyMail } = cache
export const { prepareMailsWhenIdle, stopPreparingMails } = createIdlePreparation(cache, whenIdleIn(systemTime))
