/*
 * Computes one-time codes: `totpCode` turns the time into a count of whole periods, and `hotp`
 * turns key and count into digits.
 */
import { createHmac } from 'node:crypto'
import { base32Bytes, type TotpSpec } from '@pelmoria/contract'

/** A one-time code by RFC 4226. */
export const hotp = (
  key: Uint8Array,
  counter: bigint,
  algorithm: TotpSpec['algorithm'],
  digits: number,
): string => {
  const message = Buffer.alloc(8)
  message.writeBigUInt64BE(counter)
  const mac = createHmac(algorithm, key).update(message).digest()
  // The low four bits of the last byte choose an offset from 0 to 15, so four bytes fit even in
  // the 20 of SHA-1. The mask clears the top bit.
  const number = mac.readUInt32BE(mac.readUInt8(mac.length - 1) & 0x0f) & 0x7fffffff
  // Keeps leading zeros: 7081804 becomes '07081804' with eight digits.
  return String(number % 10 ** digits).padStart(digits, '0')
}

/** The current one-time code by RFC 6238. */
export const totpCode = ({ secret, algorithm, digits, period }: TotpSpec, nowMs: number): string =>
  hotp(base32Bytes(secret), BigInt(Math.floor(nowMs / 1000 / period)), algorithm, digits)
