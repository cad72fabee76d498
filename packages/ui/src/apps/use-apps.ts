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

/** Whether the other screens count an app as installed. */
export const appShown = (apps: Apps, id: AppId): boolean => {
  if (apps === undefined) return false
  if (apps === 'old') return OLD_PC_APPS.includes(id)
  return apps.find((app) => app.id === id)?.installed ?? FEATURES_BEFORE_APPS.includes(id)
}

/** Caches one engine's list of apps for all components, and keeps it current while any of them uses it. */
export const appsCache = (client: EngineClient, known?: Apps) => {
  let value = known
  let askedAt = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let following: ReturnType<typeof followState<Apps>> | undefined
  const subs = new Set<() => void>()

  const ask = async (): Promise<Apps> => {
    clearTimeout(retry)
    askedAt = Date.now()
    try {
      const { apps } = await client.call('apps.list', {})
      return Array.isArray(apps) ? apps : 'old'
    } catch (error) {
      if (olderPc(error)) return 'old'
      if (following) retry = setTimeout(following.reload, RETRY_MS)
      throw error
    }
  }
  const follow = () =>
    followState<Apps>(
      client,
      {
        known: value,
        ask,
        apply: (now, event) => (event.type === 'apps.changed' ? event.apps : now),
        changes: ({ type }) => type === 'project.changed',
      },
      (next) => {
        value = next
        for (const tell of subs) tell()
      },
    )
  const subscribe = (tell: () => void) => {
    subs.add(tell)
    if (following && Date.now() - askedAt >= FRESH_MS) following.reload()
    following ??= follow()
    return () => {
      subs.delete(tell)
      if (subs.size > 0) return
      following?.stop()
      following = undefined
      clearTimeout(retry)
    }
  }
  return { subscribe, read: () => value }
}

const caches = new WeakMap<EngineClient, ReturnType<typeof appsCache>>()
/**
 * The latest cache for each `call`. After a reconnect there is a copy of the client with the same `call`, and its new
 * cache starts with the old list, so that open apps stay.
 */
const latest = new WeakMap<EngineClient['call'], ReturnType<typeof appsCache>>()

/** The built-in apps of the client's engine, kept current. */
export const useApps = (client: EngineClient): Apps => {
  const cache = caches.get(client) ?? appsCache(client, latest.get(client.call)?.read())
  caches.set(client, cache)
  latest.set(client.call, cache)
  return useSyncExternalStore(cache.subscribe, cache.read)
}
