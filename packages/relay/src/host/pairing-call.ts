// Two calls with which a device asks this host to talk to the relay: to exchange its invite for a permanent credential,
// and to confirm that credential later.
import { type DeviceReply, type Fields, fields, parseJson } from '@pelmoria/contract'
import { errorMessage } from '../error-message'
import type { ControlClient } from './control-client'
import type { DataLink } from './data-link'

const PROVISION = 'pairing.provisionRelay'
const ENDPOINTS = 'pairing.getEndpoints'
/**
 * Limits the length of a call, since its params are forwarded over the control connection. The relay closes that
 * connection, which all devices share, after a message that is too long.
 */
const MAX_CALL_LENGTH = 4096

/** Handles a pairing call; returns whether `text` was one. */
export const pairingCall = (link: DataLink, text: string, control: ControlClient | undefined): boolean => {
  if (text.length > MAX_CALL_LENGTH) return false
  const { id, method, params } = fields(parseJson(text))
  if (typeof id !== 'string' || (method !== PROVISION && method !== ENDPOINTS)) return false
  const answer = (reply: DeviceReply) => link.send(JSON.stringify(reply))
  askRelay(control, link, method, fields(params)).then(
    (result) => answer({ id, result }),
    (error) => answer({ id, error: errorMessage(error) }),
  )
  return true
}

const askRelay = async (
  control: ControlClient | undefined,
  { connId, relayDeviceId }: DataLink,
  method: string,
  { reqId, newResumeTokenHash, resumeConfirmReqId, installReqId }: Fields,
): Promise<unknown> => {
  if (!control?.isLive) throw new Error('relay_control_not_active')
  if (method === PROVISION && typeof reqId === 'string' && typeof newResumeTokenHash === 'string')
    return control.installCredential({ reqId, relayDeviceId, newResumeTokenHash, basisConnId: connId })
  if (method === ENDPOINTS && typeof resumeConfirmReqId === 'string')
    return control.confirmResume(resumeConfirmReqId, connId)
  if (method === ENDPOINTS && typeof installReqId === 'string')
    return { installStatus: await control.installStatus(installReqId, relayDeviceId) }
  throw new Error('invalid_params')
}
