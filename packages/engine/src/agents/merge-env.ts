import { withoutAppSecrets } from './app-secret'
import type { Environment } from './search-path'

/** One environment for an agent program out of several. Later ones win; the application's own secrets stay out. */
export const mergeEnv = (platform: NodeJS.Platform, ...sources: Environment[]): Record<string, string> => {
  const merged = new Map<string, [name: string, value: string]>()
  for (const [name, value] of sources.flatMap((source) => Object.entries(withoutAppSecrets(source)))) {
    // Windows takes names that differ only in their letter case for the same.
    if (value !== undefined) merged.set(platform === 'win32' ? name.toUpperCase() : name, [name, value])
  }
  return Object.fromEntries(merged.values())
}
