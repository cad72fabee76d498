import { fields } from '@pelmoria/contract'
import { fromB64, relayHostIdFor, toB64 } from '../bytes'
import { boxKeyPair, KEY_LENGTH, type KeyPair, unlessRefused } from '../crypto/box'
import { readSecretFile, writeSecretFile } from '../secret-file'

/** This PC's lasting key pair, by which the relay and its paired devices know it. */
export interface HostKeys extends KeyPair {
  publicKeyB64: string
  relayHostId: string
}

/** Makes a new key only when the file is missing or malformed: with it, every device has to pair again. */
export const loadOrCreateHostKeys = async (file: string): Promise<HostKeys> => {
  const { secretKeyB64 } = fields(readSecretFile(file))
  const stored = typeof secretKeyB64 === 'string' ? unlessRefused(() => fromB64(secretKeyB64)) : undefined
  const isUsable = stored?.length === KEY_LENGTH
  const pair = boxKeyPair(isUsable ? stored : undefined)
  if (!isUsable) writeSecretFile(file, JSON.stringify({ v: 1, secretKeyB64: toB64(pair.secretKey) }))
  return { ...pair, publicKeyB64: toB64(pair.publicKey), relayHostId: await relayHostIdFor(pair.publicKey) }
}
