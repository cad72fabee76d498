import { rmSync } from 'node:fs'
import { fields } from '@pelmoria/contract'
import { readSecretFile, writeSecretFile } from '@pelmoria/relay/basics'

/** Whether remote access to this PC was switched off for the account, and the cloud does not know it yet. */
export interface UnsentOff {
  get(): boolean
  set(unsent: boolean): void
}

/**
 * Remembers in a file that remote access was switched off, until the cloud knows it. Otherwise the first registration
 * after a restart would allow the devices again. If the disk is full, a restart loses it.
 */
export const unsentOffFile = (file: string, userId: () => string | null): UnsentOff => {
  let stored: { owner: unknown } | undefined
  return {
    get: () => {
      stored ??= { owner: fields(readSecretFile(file)).userId }
      return stored.owner !== undefined && stored.owner === userId()
    },
    set: (unsent) => {
      stored = { owner: unsent ? userId() : undefined }
      if (unsent) writeSecretFile(file, JSON.stringify({ userId: userId() }))
      else rmSync(file, { force: true })
    },
  }
}
