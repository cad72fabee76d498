// The host's reply to a pairing request. Only the device that asked can decrypt it.
import { parseJson } from '@pelmoria/contract'
import { z } from 'zod'
import { fromB64, fromUtf8, toB64, utf8 } from '../bytes'
import { BASE64URL_16, BASE64URL_43, WholeNumber } from '../wire'
import { pcSeal, undefinedOnError } from './box'

/**
 * Together with the clock tolerance below, an invite may expire at most 630,000 ms after the
 * device's current time.
 */
const MAX_INVITE_TTL_MS = 600_000
const INVITE_EXPIRY_CLOCK_SKEW_MS = 30_000

/**
 * Built for each opening, because the allowed origin and the clock are arguments. Both relay URLs
 * must equal the origin exactly, and the strict objects refuse unknown keys, so a field added by
 * the host makes the offer invalid until it is added here.
 */
const sealedOfferSchema = (expectedOrigin: string, now: () => number = Date.now) =>
  z.strictObject({
    v: z.literal(1),
    relayHostId: z.string().regex(BASE64URL_16),
    hostPublicKeyB64: z.string().min(1).max(64),
    relayDeviceId: z.string().min(1).max(128),
    /** Missing when the host invites a device that it already knows. */
    deviceToken: z.string().min(1).max(256).optional(),
    relay: z.strictObject({
      v: z.literal(1),
      directorUrl: z.literal(expectedOrigin),
      cellUrl: z.literal(expectedOrigin),
      assignmentEpoch: WholeNumber,
      relayHostId: z.string().regex(BASE64URL_16),
      inviteToken: z.string().regex(BASE64URL_43),
      inviteExpiresAt: z
        .int()
        .refine((at) => at > now() && at <= now() + MAX_INVITE_TTL_MS + INVITE_EXPIRY_CLOCK_SKEW_MS),
      e2eeFraming: z.literal(2),
    }),
  })

export type PairingOffer = z.infer<ReturnType<typeof sealedOfferSchema>>

interface SealedOffer {
  sealedOfferB64: string
  nonceB64: string
}

/**
 * Throws if the client's key is invalid. The offer is not checked against the schema here; that
 * happens when it is opened.
 */
export const sealOffer = (
  offer: PairingOffer,
  clientPublicKeyB64: string,
  hostSecretKey: Uint8Array,
): SealedOffer => {
  const { box, nonce } = pcSeal(hostSecretKey).seal(utf8(JSON.stringify(offer)), clientPublicKeyB64)
  return { sealedOfferB64: toB64(box), nonceB64: toB64(nonce) }
}

/** Decrypts a pairing offer from the PC that `row` describes in the cloud's list. Undefined if it is invalid. */
export const openSealedOffer = (
  sealed: SealedOffer,
  row: { hostPublicKeyB64: string; relayHostId: string },
  clientSecretKey: Uint8Array,
  expectedOrigin: string,
  now?: () => number,
): PairingOffer | undefined => {
  // The outer wrapper is needed because `fromB64` runs before `open` and its errors are not caught
  // there.
  const plain = undefinedOnError(() =>
    pcSeal(clientSecretKey).open(
      fromB64(sealed.sealedOfferB64),
      fromB64(sealed.nonceB64),
      row.hostPublicKeyB64,
    ),
  )
  // `data` is undefined when the schema refuses the offer, so failed decryption and invalid
  // content end the same way.
  const offer = plain && sealedOfferSchema(expectedOrigin, now).safeParse(parseJson(fromUtf8(plain))).data
  // The box already ties the offer to the listed public key, but the ids inside are only text. The
  // key and both copies of the host id must therefore match the row. A missing offer fails the
  // first comparison, so the later ones can read it directly.
  const isOfThatPc =
    offer?.hostPublicKeyB64 === row.hostPublicKeyB64 &&
    offer.relayHostId === row.relayHostId &&
    offer.relay.relayHostId === row.relayHostId
  return isOfThatPc ? offer : undefined
}
