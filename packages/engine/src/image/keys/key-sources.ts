/*
 * Keeps in one JSON setting which providers are paid with credits. Each read filters out unknown
 * providers and sources, and whatever is missing then counts as the own key.
 */
import { fields, IMAGE_PROVIDERS, type ImageProvider, isOneOf, type KeySource } from '@pelmoria/contract'
import type { Settings } from '../../core'

const SETTING = 'image.keySources'
const SOURCES: readonly unknown[] = ['byok', 'credits'] satisfies KeySource[]

/** Whether each provider is paid with the person's own key (the default) or with credits. */
export interface KeySources {
  get(provider: string): KeySource
  set(provider: ImageProvider, source: KeySource): void
}

export const dbSources = (settings: Settings): KeySources => {
  const read = () =>
    Object.fromEntries(
      Object.entries(fields(settings.getJson(SETTING))).filter(
        ([provider, source]) => isOneOf(IMAGE_PROVIDERS, provider) && SOURCES.includes(source),
      ),
    )
  return {
    get: (provider) => (read()[provider] === 'credits' ? 'credits' : 'byok'),
    // Reads the setting again before writing, so the choices for other providers survive, while
    // unusable entries are dropped.
    set: (provider, source) => settings.set(SETTING, JSON.stringify({ ...read(), [provider]: source })),
  }
}
