/*
 * Ties the life of a scene to a React component. Once the container has room and the opening
 * camera is known, an effect loads the framework, opens the map and creates the scene, and its
 * cleanup destroys the scene again. A second effect passes the props on whenever one of them
 * changes. The camera, the colour scheme and the listeners are read from a ref at the time of use,
 * so that a change in them doesn't open the map anew.
 */
import { systemTime } from '@zenqo/contracts/time.ts'
import { usePortraitSourceResolver } from '@zenqo/ui/people/portrait-source.ts'
import { type RefObject, useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { useLatest } from '../../../navigation/use-latest.ts'
import { measurableWidth } from '../geometry/spans.ts'
import { getMapKitFailure, loadMapKit, onMapKitFailure, retryMapKit } from '../mapkit/page-loader.ts'
import { createPhotoDecoder } from '../tiles/photos.ts'
import type { Camera } from '../view/camera.ts'
import { openMap } from './open-map.ts'
import { createScene, type Scene, type SceneListeners, type SceneProps } from './scene.ts'

/**
 * False until the first measurement. It turns false again when the container loses its size, for
 * instance when it is hidden, and that destroys the scene.
 */
function useHasRoom(container: RefObject<HTMLElement | null>): boolean {
  const [hasRoom, setHasRoom] = useState(false)
  useLayoutEffect(() => {
    const element = container.current!
    // An observer also reports once when it starts, which gives the first value without any change
    // of size.
    const observer = new ResizeObserver(() =>
      setHasRoom(measurableWidth(element.clientWidth) && element.clientHeight > 0),
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [container])
  return hasRoom
}

/** Makes the map once `opening` is known, and destroys it when the view is hidden. Later cameras don't move it. */
export function useScene(
  container: RefObject<HTMLElement | null>,
  opening: Camera | null,
  props: SceneProps,
  listeners: SceneListeners,
) {
  const resolver = usePortraitSourceResolver()
  // A new resolver gives a new decoder. The effect below depends on it, so the map is then opened
  // again.
  const photos = useMemo(() => createPhotoDecoder(resolver, systemTime), [resolver])
  const failure = useSyncExternalStore(onMapKitFailure, getMapKitFailure)
  const [scene, setScene] = useState<Scene | null>(null)
  const [mountNumber, setMountNumber] = useState(0)
  const latest = useLatest({ opening, isDark: props.isDark, listeners })
  const canOpen = useHasRoom(container) && opening !== null

  useEffect(() => {
    if (!canOpen) return
    let created: Scene | null = null
    // Loading can't be called back. If it finishes after the cleanup, this keeps it from opening a
    // map that nothing would destroy.
    let isCancelled = false
    loadMapKit().then(
      kit => {
        const { opening: camera, isDark } = latest.current
        if (isCancelled || !camera) return
        const stage = openMap(kit, container.current!, camera, isDark)
        // The container may have shrunk while the framework loaded. Then there is no scene until
        // the effect runs again.
        if (!stage) return
        created = createScene(stage, photos, systemTime, () => latest.current.listeners)
        setScene(created)
      },
      (error: unknown) => console.error('The map framework failed to load.', error),
    )
    return () => {
      isCancelled = true
      // Nothing has been created if the cleanup comes before the framework is loaded.
      created?.destroy()
      setScene(null)
    }
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a new mount number asks for another attempt
  }, [canOpen, mountNumber, container, photos, latest])

  const { lensData, pairs, picked, pinnedKey, self, isDark, isMotionReduced } = props
  // Depends on the scene too, so a scene that was just created gets the current props without
  // waiting for a change.
  useEffect(
    () => scene?.update({ lensData, pairs, picked, pinnedKey, self, isDark, isMotionReduced }),
    [scene, lensData, pairs, picked, pinnedKey, self, isDark, isMotionReduced],
  )

  function retry() {
    retryMapKit()
    // A new number runs the effect again. With a scene in place that would destroy a working map,
    // so only the framework is retried then.
    if (!scene) setMountNumber(mountNumber + 1)
  }
  return { scene, failure, retry }
}
