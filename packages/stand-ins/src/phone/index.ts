// A phone app that pairs through the cloud and controls a PC through the relay.
import { randomBytes, randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import nacl from 'tweetnacl'
import type { StandInCloud } from '../cloud'
import { base64, sha256, unbase64 } from './bytes'
import { type Mischief, type PairedPhone, PhoneError, PhoneLink } from './link'

export { type Mischief, type PairedPhone, PhoneError, PhoneLink }

const POLL_MS = 50

interface PhoneOptions {
  /** The account; by default the cloud's usual one. */
  email?: string
  label?: string
}

export const createPhone = (cloud: StandInCloud, { email, label = '내 휴대폰' }: PhoneOptions = {}) => {
  const { apiUrl, publishableKey, relayOrigin } = cloud.config

  const callRest = async (path: string, args?: object) => {
    const response = await fetch(`${apiUrl}/rest/v1/${path}`, {
      method: args ? 'POST' : 'GET',
      headers: {
        apikey: publishableKey,
        authorization: `Bearer ${cloud.accounts.session(email).accessToken}`,
        'content-type': 'application/json',
        [args ? 'content-profile' : 'accept-profile']: 'next',
      },
      body: JSON.stringify(args),
    })
    const body = JSON.parse((await response.text()) || 'null')
    if (!response.ok) throw new PhoneError(body.message, body.code)
    return body
  }

  return {
    /**
     * Sends a pairing request to a PC. With `known` it only asks for a new invite. `paired` waits for the PC's reply;
     * it throws with the request's last state ("denied", "failed", "expired") if the PC does not accept.
     */
    async requestPairing(pcId: string, known?: PairedPhone) {
      const rows: Record<string, string>[] = await callRest('pcs?select=id,relay_host_id,host_public_key')
      const { relay_host_id: relayHostId = '', host_public_key: hostPublicKeyB64 = '' } =
        rows.find(({ id }) => id === pcId) ?? {}
      const { publicKey, secretKey } = nacl.box.keyPair()
      const { id } = await callRest('rpc/pairing_request', {
        pc: pcId,
        client_public_key: base64(publicKey),
        label,
        known_device_id: known?.relayDeviceId ?? null,
      })

      const paired = async (): Promise<PairedPhone> => {
        const { state, sealedOffer, nonce } = await callRest('rpc/pairing_status', { request: id })
        if (state === 'pending') return sleep(POLL_MS).then(paired)
        if (state !== 'sealed') throw new PhoneError(state)
        const plain = nacl.box.open(
          unbase64(sealedOffer),
          unbase64(nonce),
          unbase64(hostPublicKeyB64),
          secretKey,
        )
        const offer = plain && JSON.parse(Buffer.from(plain).toString())
        const isFromThatPc =
          offer?.relayHostId === relayHostId &&
          offer.hostPublicKeyB64 === hostPublicKeyB64 &&
          offer.relay.cellUrl === relayOrigin
        if (!isFromThatPc) throw new PhoneError('bad-seal')
        return {
          relayOrigin,
          relayHostId,
          hostPublicKeyB64,
          relayDeviceId: offer.relayDeviceId,
          deviceToken: offer.deviceToken ?? known?.deviceToken,
          relayToken: offer.relay.inviteToken,
        }
      }

      const code = String(sha256(`${id}\0`, publicKey).readUInt32BE() % 1_000_000).padStart(6, '0')
      return { id: id as string, code, paired }
    },

    /** Connects. Confirms the resume token, or exchanges the invite for one and stores it in `pc`. */
    async connect(pc: PairedPhone, mischief?: Mischief): Promise<PhoneLink> {
      const link = await PhoneLink.open(pc, mischief)
      if (link.credentialKind === 'resume') {
        await link.call('pairing.getEndpoints', { resumeConfirmReqId: randomUUID() })
      } else {
        const token = randomBytes(32).toString('base64url')
        const newResumeTokenHash = sha256(token).toString('base64url')
        await link.call('pairing.provisionRelay', { reqId: randomUUID(), newResumeTokenHash })
        pc.relayToken = token
      }
      return link
    },

    /** Tells the cloud that this phone is no longer paired with the PC. */
    unpair: (pcId: string, { relayDeviceId }: PairedPhone): Promise<void> =>
      callRest('rpc/pairing_revoke', { pc: pcId, device_id: relayDeviceId }),
  }
}

export type StandInPhone = ReturnType<typeof createPhone>
