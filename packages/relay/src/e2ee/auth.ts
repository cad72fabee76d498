import { parseJson } from '@pelmoria/contract'
import { isExactRecord } from './exact-record'

const MAX_TOKEN_LENGTH = 256

/** The device's first encrypted message. */
export const encodeE2EEAuth = (transcriptHashB64: string, deviceToken: string): string =>
  JSON.stringify({ type: 'e2ee_auth', v: 2, transcriptHashB64, deviceToken })

/** Returns the device token if the message belongs to this handshake. */
export const parseE2EEAuth = (plaintext: string, transcriptHashB64: string): string | undefined => {
  const auth = parseJson(plaintext)
  if (!isExactRecord(auth, ['type', 'v', 'transcriptHashB64', 'deviceToken'])) return undefined
  if (auth.type !== 'e2ee_auth' || auth.v !== 2 || auth.transcriptHashB64 !== transcriptHashB64)
    return undefined
  const token = auth.deviceToken
  return typeof token === 'string' && token !== '' && token.length <= MAX_TOKEN_LENGTH ? token : undefined
}
