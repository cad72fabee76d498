import { withoutAppSecrets } from './app-secret'
import type { Environment } from './search-path'

/** Merges environments for an agent program. Later ones win. The application's own secrets are left out. */
export const mergeEnv = (platform: NodeJS.Platform, ...sources: Environment[]): Record<string, string> => {
  const merged = new Map<string, [name: string, value: string]>()
  for (const [name, value] of sources.flatMap((source) => Object.entries(withoutAppSecrets(source)))) {
    // On Windows the letter case of variable names does not matter.
    if (value !== undefined) merged.set(platform === 'win32' ? name.toUpperCase() : name, [name, value])
  }
  return Object.fromEntries(merged.values())
}
