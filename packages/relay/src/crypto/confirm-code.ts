import { concat, fromB64, sha256, utf8 } from '../bytes'

/** The six digits that both devices show during pairing. */
type PairingConfirmCode = string

export const confirmCode = async (id: string, clientPublicKeyB64: string): Promise<PairingConfirmCode> => {
  const digest = await sha256(concat(utf8(`${id}\0`), fromB64(clientPublicKeyB64)))
  return String(Buffer.from(digest).readUInt32BE() % 1_000_000).padStart(6, '0')
}
