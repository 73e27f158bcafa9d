import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useMemo, useState } from 'react'
import type { HeightMemory } from '../looks/look-memory.ts'
import type { LookChoice, RawMail, Scheme } from '../mail-look.ts'
import type { PaintedMail } from '../painting/paint-mail.ts'
import { mailHeightMemory, peekReadyMail, readyMail } from '../ready-mails.ts'

/** A hidden window gets no animation frames. */
const BACKUP_MS = 100

export interface PaintRequest {
  openId: number
  raw: RawMail
  scheme: Scheme
  choice: LookChoice
  showQuoted: boolean
}

interface Painted {
  request: PaintRequest
  mail: PaintedMail
  memory: HeightMemory
}

/** Runs once after the page has painted its current state. Returns a function that cancels the run. */
function whenPainted(run: () => void): () => void {
  const finish = () => {
    cancelAnimationFrame(frame)
    run()
  }
  let timer = systemTime.after(BACKUP_MS, finish)
  const frame = requestAnimationFrame(() => {
    timer.cancel()
    timer = systemTime.after(0, finish)
  })
  return () => {
    cancelAnimationFrame(frame)
    timer.cancel()
  }
}

const painted = (request: PaintRequest, mail: PaintedMail): Painted => ({
  request,
  mail,
  memory: mailHeightMemory(request.raw, request.scheme, mail.mode, request.showQuoted),
})

/** The requested document: at once from the cache, else after the next paint. Until then, the previous one. */
export function usePaintedMail({ openId, raw, scheme, choice, showQuoted }: PaintRequest): Painted | null {
  const request = useMemo(
    () => ({ openId, raw, scheme, choice, showQuoted }),
    [openId, raw, scheme, choice, showQuoted],
  )
  const cached = useMemo(() => {
    const mail = peekReadyMail(request.raw, request.scheme, request.choice, request.showQuoted)
    return mail && painted(request, mail)
  }, [request])
  const [last, setLast] = useState(cached)
  if (cached && cached !== last) setLast(cached)

  const isDone = (cached ?? last)?.request === request
  useEffect(() => {
    if (isDone) return undefined
    return whenPainted(() =>
      setLast(painted(request, readyMail(request.raw, request.scheme, request.choice, request.showQuoted, document))),
    )
  }, [isDone, request])

  return cached ?? last
}
