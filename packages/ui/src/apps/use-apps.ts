import type { AppEntry, AppId, EngineClient } from '@pelmoria/contract'
import { useSyncExternalStore } from 'react'
import { followState } from '../client/follow-state'
import { olderPc } from '../client/older-pc'

/** Undefined until the engine has answered; "old" when the engine is too old to list apps. */
export type Apps = readonly AppEntry[] | 'old' | undefined

export const FRESH_MS = 30_000
export const RETRY_MS = 5_000

/** The apps that an engine without `apps.list` always has. */
const OLD_PC_APPS: readonly AppId[] = ['image', 'video', 'meeting']
/** Features that an older engine has but does not list, since they were no apps yet. */
const FEATURES_BEFORE_APPS: readonly AppId[] = ['meeting']

/** Whether an app counts as installed. While the list is unknown, none does. */
export const appShown = (apps: Apps, id: AppId): boolean => {
  if (apps === undefined) return false
  if (apps === 'old') return OLD_PC_APPS.includes(id)
  return apps.find((app) => app.id === id)?.installed ?? FEATURES_BEFORE_APPS.includes(id)
}

/** Caches one engine's list of apps for all components, and keeps it current while any of them uses it. */
export const appsCache = (client: EngineClient, initial?: Apps) => {
  let value = initial
  let askedAt = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let subscription: ReturnType<typeof followState<Apps>> | undefined
  const listeners = new Set<() => void>()

  const requestApps = async (): Promise<Apps> => {
    clearTimeout(retry)
    askedAt = Date.now()
    try {
      const { apps } = await client.call('apps.list', {})
      return Array.isArray(apps) ? apps : 'old'
    } catch (error) {
      if (olderPc(error)) return 'old'
      if (subscription) retry = setTimeout(subscription.reload, RETRY_MS)
      throw error
    }
  }
  const startFollowing = () =>
    followState<Apps>(
      client,
      {
        known: value,
        ask: requestApps,
        apply: (now, event) => (event.type === 'apps.changed' ? event.apps : now),
        changes: ({ type }) => type === 'project.changed',
      },
      (next) => {
        value = next
        for (const listener of listeners) listener()
      },
    )
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    if (subscription && Date.now() - askedAt >= FRESH_MS) subscription.reload()
    subscription ??= startFollowing()
    return () => {
      listeners.delete(listener)
      if (listeners.size > 0) return
      subscription?.stop()
      subscription = undefined
      clearTimeout(retry)
    }
  }
  return { subscribe, read: () => value }
}

const caches = new WeakMap<EngineClient, ReturnType<typeof appsCache>>()
/**
 * The latest cache for each `call`. A reconnect makes a copy of the client with the same `call`. The copy's cache
 * starts with the old list, so that open apps stay.
 */
const latest = new WeakMap<EngineClient['call'], ReturnType<typeof appsCache>>()

/** The built-in apps of the client's engine, kept current. */
export const useApps = (client: EngineClient): Apps => {
  const cache = caches.get(client) ?? appsCache(client, latest.get(client.call)?.read())
  caches.set(client, cache)
  latest.set(client.call, cache)
  return useSyncExternalStore(cache.subscribe, cache.read)
}
