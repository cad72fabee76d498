/*
 * Assembles an X.509 certificate from nested DER values and signs it with a new P-256 key. The
 * helpers each encode one kind of value. `loopbackCertificate` joins them into the signed part,
 * adds the signature, and has `X509Certificate` turn the bytes into PEM.
 */
import { createHash, generateKeyPairSync, sign, X509Certificate } from 'node:crypto'

/** Encodes one DER value. All values here are shorter than 65,536 bytes. */
const der = (tag: number, ...parts: Buffer[]): Buffer => {
  const body = Buffer.concat(parts)
  const { length } = body
  // From 128 on, the first byte tells how many length bytes follow: 300 becomes 82 01 2c in hex.
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from([tag, ...size]), body])
}
const sequence = (...parts: Buffer[]) => der(0x30, ...parts)
const objectId = (hex: string) => der(0x06, Buffer.from(hex, 'hex'))
/**
 * Only for 0 to 127, since a single byte from 128 on would read as negative.
 */
const integer = (value: number) => der(0x02, Buffer.from([value]))
/**
 * Keeps the digits from the two-digit year to the seconds, without century and milliseconds.
 */
const utcTime = (ms: number) =>
  der(0x17, Buffer.from(`${new Date(ms).toISOString().replace(/\D/g, '').slice(2, 14)}Z`))

const ECDSA_WITH_SHA256 = sequence(objectId('2a8648ce3d040302'))
const COMMON_NAME = objectId('550403')
const OTHER_NAMES = objectId('551d11')
const DAY = 24 * 60 * 60 * 1000

/**
 * A new self-signed certificate for this PC, and the hash of its key. A browser that gets this hash trusts the
 * certificate.
 */
export const loopbackCertificate = () => {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const spki = publicKey.export({ type: 'spki', format: 'der' })
  const name = sequence(der(0x31, sequence(COMMON_NAME, der(0x0c, Buffer.from('localhost')))))
  const hosts = sequence(der(0x82, Buffer.from('localhost')), der(0x87, Buffer.from([127, 0, 0, 1])))
  // The order of these parts is fixed by X.509. `name` appears twice, as issuer and as subject,
  // because the certificate is self-signed.
  const signed = sequence(
    der(0xa0, integer(2)), // version 3
    integer(1),
    ECDSA_WITH_SHA256,
    name,
    sequence(utcTime(Date.now() - DAY), utcTime(Date.now() + 30 * DAY)),
    name,
    spki,
    der(0xa3, sequence(sequence(OTHER_NAMES, der(0x04, hosts)))),
  )
  // The leading 0 says that the last byte of the bit string has no unused bits.
  const signature = der(0x03, Buffer.from([0]), sign('sha256', signed, privateKey))
  return {
    cert: new X509Certificate(sequence(signed, ECDSA_WITH_SHA256, signature)).toString(),
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    keyHash: createHash('sha256').update(spki).digest('base64'),
  }
}
