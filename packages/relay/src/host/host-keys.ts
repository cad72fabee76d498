import { fields } from '@pelmoria/contract'
import { fromB64, relayHostIdFor, toB64 } from '../bytes'
import { boxKeyPair, KEY_LENGTH, type KeyPair, undefinedOnError } from '../crypto/box'
import { readSecretFile, writeSecretFile } from '../secret-file'

/** This PC's permanent key pair. The relay and paired devices identify the PC by it. */
export interface HostKeys extends KeyPair {
  publicKeyB64: string
  relayHostId: string
}

/**
 * Creates a new key only when the file is missing, malformed or copied from another PC, since all devices must then pair
 * again. Two PCs with the same key would disconnect each other from the relay. `copyId` is the id of this copy of the
 * data folder, if it is one. `onCopied` runs before the new key is written, so that after a failure or crash the next
 * start repeats both.
 */
export const loadOrCreateHostKeys = async (
  file: string,
  copyId?: string,
  onCopied?: () => void,
): Promise<HostKeys> => {
  const { secretKeyB64, copyId: storedCopyId } = fields(readSecretFile(file))
  const stored = typeof secretKeyB64 === 'string' ? undefinedOnError(() => fromB64(secretKeyB64)) : undefined
  const isUsable = stored?.length === KEY_LENGTH
  const isCopied = isUsable && copyId !== undefined && storedCopyId !== copyId
  if (isCopied) onCopied?.()
  const pair = boxKeyPair(isUsable && !isCopied ? stored : undefined)
  if (!isUsable || isCopied) {
    writeSecretFile(file, JSON.stringify({ v: 1, secretKeyB64: toB64(pair.secretKey), copyId }))
  }
  const publicKeyB64 = toB64(pair.publicKey)
  return { ...pair, publicKeyB64, relayHostId: await relayHostIdFor(pair.publicKey) }
}
