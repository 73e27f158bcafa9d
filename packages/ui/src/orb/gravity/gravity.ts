import { matchesMedia, REDUCED_MOTION_QUERY } from '../../appearance/media-query.ts'
import { createDrawnPointer, type DrawnPointer } from './drawn-pointer.ts'
import { gravityOptions, GRAVITY_DEFAULTS, type GravityRequest } from './gravity-options.ts'
import { displayScale, type LoadedSprite, type PointerSprite } from './pointer-sprite.ts'
import { nearestPull, type Attractor, type Point, type Pull } from './pull.ts'
import { createSystemCursor } from './system-cursor.ts'

/** How long the drawn pointer stays after the pointer has left the reach of everything. */
const LINGER_MS = 500
/** A pull below this counts as none. */
const WEAKEST_PULL = 0.002
const SLOW_FRAME_MS = 12
const SLOW_FRAMES = 30

interface Gravity {
  /** Lets an element pull at the pointer. The answer ends it. */
  attachGravity(element: Element, request?: GravityRequest): () => void
  /** Chooses the picture that takes the pointer's place; without one there is no effect. */
  setGravitySprite(sprite: PointerSprite | null): void
  /** Why the effect is off, or null when it is on. */
  swapBlockedBy(): string | null
}

/** The sprite that was last set. The picture comes once it is loaded. */
interface ChosenSprite {
  readonly sprite: PointerSprite
  readonly scale: number
  picture: HTMLImageElement | null
}

/** Draws the pointer as if elements had gravity: it bends towards the nearest one and leaves a trail that way. */
export function createGravity(): Gravity {
  const attractors = new Set<Attractor>()
  const systemCursor = createSystemCursor()
  let drawn: DrawnPointer | null = null
  let chosen: ChosenSprite | null = null
  let failure: string | null = null
  let slowFrames = 0

  let listening: AbortController | null = null
  let pendingFrame: number | null = null
  let lastFrameAt = 0

  let pointer: Point | null = null
  let lastPointer: Point = { x: 0, y: 0 }
  let isMouse = false
  let isTyping = false
  /** The last pull. */
  let source: Pull | null = null
  /** Follows the strength of the pull smoothly, and fades where nothing pulls. */
  let strength = 0
  let reachedAt = -Infinity
  /** Set while the system's pointer is hidden: the frame and the pointer's move in which that began. */
  let claimed: { frame: number; move: number } | null = null
  /** Whether the drawn pointer only waits for the next move to go away. */
  let isReleasing = false
  let [moves, frames] = [0, 0]

  function switchToSystemCursor() {
    isReleasing = false
    showSystemCursor()
    drawn?.hide()
    drawn?.reset()
  }

  function showSystemCursor() {
    claimed = null
    systemCursor.show()
  }

  function claimCursor(at: Point): boolean {
    if (!systemCursor.claim(at)) {
      claimed = null
      return false
    }
    claimed ??= { frame: frames, move: moves }
    return true
  }

  function loadedSprite(): LoadedSprite | null {
    return chosen?.picture ? { sprite: chosen.sprite, picture: chosen.picture } : null
  }

  function draw(pull: number, seconds: number) {
    const loaded = loadedSprite()
    if (!loaded || !source) return
    const { attractor, centre } = source
    drawn?.draw({ loaded, options: attractor.options, pull, seconds, pointer: lastPointer, centre })
  }

  /** Moves everything on by one frame. Whether there is more to move. */
  function update(now: number): boolean {
    const seconds = Math.min(0.05, Math.max(0.001, (now - lastFrameAt) / 1000))
    lastFrameAt = now
    frames++

    const pull = pointer && swapBlockedBy() === null ? nearestPull(attractors, pointer) : null
    const { fadeMs } = (source ?? pull)?.attractor.options ?? GRAVITY_DEFAULTS
    strength += ((pull?.strength ?? 0) - strength) * (1 - Math.exp((-seconds * 1000) / (fadeMs / 3)))
    if (pull) {
      source = pull
      reachedAt = now
    } else if (strength < WEAKEST_PULL) {
      strength = 0
      return linger(now, seconds)
    }
    if (!source) return false

    const draws = strength > WEAKEST_PULL && isMouse && !isTyping && pointer !== null
    if (!draws) {
      switchToSystemCursor()
      return true
    }
    drawn ??= createDrawnPointer()
    if (!drawn) switchToSystemCursor()
    else if (!claimCursor(lastPointer)) drawn.hide()
    else if (!isSettlingIn(drawn)) draw(strength, seconds)
    return true
  }

  /** For a frame after the system's pointer was hidden, its last position may still be on the screen. */
  const isSettlingIn = (drawn: DrawnPointer) =>
    claimed !== null && frames - claimed.frame <= 1 && claimed.move === moves && !drawn.isShown

  /** Out of reach of everything: the drawn pointer stays for a moment, so that it doesn't flicker at the rim. */
  function linger(now: number, seconds: number): boolean {
    const lingers = source && claimed && !isReleasing && isMouse && !isTyping && pointer
    if (lingers && now - reachedAt <= LINGER_MS) {
      if (claimCursor(lastPointer)) draw(0, seconds)
      else drawn?.hide()
      return true
    }
    if (lingers && drawn?.isShown) {
      showSystemCursor()
      isReleasing = true
    } else {
      switchToSystemCursor()
    }
    source = null
    return false
  }

  function step() {
    pendingFrame = null
    if (!listening) return
    const startedAt = performance.now()
    let goesOn = false
    try {
      goesOn = update(startedAt)
    } catch (error) {
      failure = `disabled after an error (${error instanceof Error ? error.message : String(error)})`
      switchToSystemCursor()
      source = null
      console.warn('The pointer effect was switched off.', error)
      return
    }
    const tookMs = performance.now() - startedAt
    slowFrames = tookMs > SLOW_FRAME_MS ? slowFrames + 1 : 0
    if (slowFrames >= SLOW_FRAMES && failure === null) {
      failure = `disabled after slow frames (~${Math.round(tookMs)}ms each)`
      switchToSystemCursor()
    }
    if (goesOn) pendingFrame = requestAnimationFrame(step)
  }

  function kick() {
    if (!listening || pendingFrame !== null) return
    lastFrameAt = performance.now()
    pendingFrame = requestAnimationFrame(step)
  }

  function followPointer(event: PointerEvent) {
    isMouse = event.pointerType === 'mouse' || event.pointerType === ''
    isTyping = false
    moves++
    pointer = lastPointer = { x: event.clientX, y: event.clientY }
    if (isReleasing) {
      isReleasing = false
      drawn?.hide()
      drawn?.reset()
    }
    kick()
  }

  function losePointer() {
    pointer = null
    kick()
  }

  function ensureTracking() {
    if (listening || attractors.size === 0 || !matchesMedia('(pointer: fine)')) return
    listening = new AbortController()
    const { signal } = listening
    const passive = { signal, passive: true }
    document.addEventListener('pointermove', followPointer, passive)
    document.addEventListener(
      'keydown',
      () => {
        isTyping = true
        switchToSystemCursor()
      },
      passive,
    )
    document.addEventListener('pointerleave', losePointer, { signal })
    document.addEventListener('pointercancel', losePointer, { signal })
    document.addEventListener('visibilitychange', losePointer, { signal })
    window.addEventListener('blur', losePointer, { signal })
  }

  function stopTracking() {
    listening?.abort()
    listening = null
    if (pendingFrame !== null) cancelAnimationFrame(pendingFrame)
    pendingFrame = null
    source = null
    strength = 0
    switchToSystemCursor()
    drawn?.remove()
    drawn = null
    systemCursor.remove()
  }

  function setGravitySprite(sprite: PointerSprite | null) {
    if (JSON.stringify(sprite) === JSON.stringify(chosen?.sprite ?? null)) return
    failure = null
    slowFrames = 0
    switchToSystemCursor()
    chosen = null
    if (!sprite) return

    const next: ChosenSprite = { sprite, scale: displayScale(), picture: null }
    chosen = next
    const picture = new Image()
    picture.decoding = 'async'
    picture.addEventListener('load', () => {
      next.picture = picture
      kick()
    })
    picture.src = sprite.src
  }

  function swapBlockedBy(): string | null {
    if (failure !== null) return failure
    if (!chosen) return 'no pointer sprite set'
    if (!chosen.picture) return 'pointer sprite still loading'
    if (matchesMedia(REDUCED_MOTION_QUERY)) return 'prefers-reduced-motion is on'
    if (matchesMedia('(forced-colors: active)')) return 'forced colours are active'
    if (!matchesMedia('(pointer: fine)') || !matchesMedia('(hover: hover)')) return 'no fine pointer'
    if (displayScale() !== chosen.scale) return 'display scale changed since the sprite was set — reload'
    if (Math.abs((globalThis.visualViewport?.scale ?? 1) - 1) > 0.001) return 'page is zoomed'
    return null
  }

  return {
    attachGravity(element, request = true) {
      const attractor = { element, options: gravityOptions(request) }
      if (request !== true && request.sprite) setGravitySprite(request.sprite)
      attractors.add(attractor)
      ensureTracking()
      kick()
      return () => {
        attractors.delete(attractor)
        if (source?.attractor === attractor) source = null
        // Checked later, since an element with new options is detached and attached again at once.
        queueMicrotask(() => attractors.size === 0 && stopTracking())
      }
    },
    setGravitySprite,
    swapBlockedBy,
  }
}

/** The page has one pointer, and so one gravity. */
export const { attachGravity, setGravitySprite, swapBlockedBy } = createGravity()
