import { rmSync } from 'node:fs'
import { fields } from '@pelmoria/contract'
import { readSecretFile, writeSecretFile } from '@pelmoria/relay/basics'

/** Whether this PC of the account was switched off and the cloud has yet to hear it. */
export interface UnsentOff {
  get(): boolean
  set(unsent: boolean): void
}

/** Outlasts a restart, or the next registration would let the devices in again. On a full disk it lasts until then. */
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
