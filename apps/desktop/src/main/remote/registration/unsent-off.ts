import { rmSync } from 'node:fs'
import { fields } from '@pelmoria/contract'
import { readSecretFile, writeSecretFile } from '@pelmoria/relay/basics'

/** Whether this PC of the account was switched off and the cloud has yet to hear it. */
export interface UnsentOff {
  get(): boolean
  set(unsent: boolean): void
}

/** Outlasts a restart, or the next registration would let the devices in again. */
export const unsentOffFile = (file: string, userId: () => string | null): UnsentOff => ({
  get: () => {
    const { userId: owner } = fields(readSecretFile(file))
    return owner !== undefined && owner === userId()
  },
  set: (unsent) =>
    unsent ? writeSecretFile(file, JSON.stringify({ userId: userId() })) : rmSync(file, { force: true }),
})
