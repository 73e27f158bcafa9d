import type { Stop } from '@zenqo/contracts/time.ts'
import type { NotificationCallback } from './engine.ts'

type AnyChannelCallback = (channel: string, payload: string) => void

/** This page's notification listeners, by channel. */
export function createNotificationListeners() {
  const byChannel = new Map<string, Set<NotificationCallback>>()
  const forAll = new Set<AnyChannelCallback>()
  return {
    add(identifier: string, callback: NotificationCallback) {
      const channel = channelName(identifier)
      const callbacks = byChannel.get(channel) ?? new Set()
      byChannel.set(channel, callbacks.add(callback))
    },
    /** Without a callback it removes all of the channel's. */
    remove(identifier: string, callback?: NotificationCallback) {
      const channel = channelName(identifier)
      const callbacks = byChannel.get(channel)
      if (callback) callbacks?.delete(callback)
      if (!callback || callbacks?.size === 0) byChannel.delete(channel)
    },
    addForAll(callback: AnyChannelCallback): Stop {
      forAll.add(callback)
      return () => forAll.delete(callback)
    },
    /** Each listener runs on its own, after what is running now. */
    dispatch(channel: string, payload: string) {
      for (const callback of byChannel.get(channel) ?? []) queueMicrotask(() => callback(payload))
      for (const callback of forAll) queueMicrotask(() => callback(channel, payload))
    },
  }
}

/** What the database makes of an identifier: in double quotes it keeps its case, else it is lower case. */
function channelName(identifier: string): string {
  return identifier.startsWith('"') && identifier.endsWith('"') ? identifier.slice(1, -1) : identifier.toLowerCase()
}
