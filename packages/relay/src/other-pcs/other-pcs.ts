import { setTimeout as timer } from 'node:timers/promises'
import {
  CARD_SCAN_WAIT_MS,
  CONTRACT_VERSION,
  fields,
  type OtherPcsEvent,
  type OtherPcsList,
  type PairEnd,
  type PairStart,
  type PcRow,
  type RelayConnectionState,
  sortPcs,
} from '@pelmoria/contract'
import {
  type CloudCall,
  type PairingOutcome,
  RelayConnection,
  type RelayConnectionOptions,
  type RelayCredential,
  requestPairingWith,
} from '../client'
import { errorMessage } from '../error-message'
import { type PairedPc, pairedPcsIn } from './store'

const SIGNED_OUT = 'signed_out'
const NOT_CONNECTED = 'PC에 연결하지 않았어요'
const CLOUD_UNREACHABLE = '인터넷에 연결하지 못했어요'

const HOUR_MS = 60 * 60_000
const REINVITE_PAUSE_MS = 30_000

/**
 * Time limits of calls that take longer than seconds, because they wait for a slow service or for the person's
 * approval.
 */
const REPLY_TIMEOUT_MS = new Map([
  ['cards.scan', CARD_SCAN_WAIT_MS],
  ['project.cloneFromGithub', HOUR_MS],
  ['mailbox.saveDraft', HOUR_MS],
  ['mailbox.attachment', HOUR_MS],
  ['app.call', HOUR_MS],
])

export interface OtherPcsOptions extends Pick<RelayConnectionOptions, 'WebSocketImpl' | 'retryDelayMs'> {
  file: string
  relayOrigin: string
  call: CloudCall
  listRows(): Promise<PcRow[]>
  userId(): string | null
  isSelf(row: PcRow): boolean
  /** The name that this PC sends with pairing requests. */
  label(): string
  emit(event: OtherPcsEvent): void
  log(line: string): void
  sleep?(ms: number): Promise<unknown>
  /** The current time of the cloud. */
  now?(): number
}

interface Link {
  conn: RelayConnection
  owner: string
  /** Aborted when this connection is replaced or closed. */
  stopper: AbortController
  /** Asks the other PC for a new invite. A known device gets one without asking the person there. */
  reinvite(): void
}

const pairEndKind = (outcome: PairingOutcome): PairEnd['kind'] => {
  if (outcome.kind === 'failed') return outcome.reason === 'error' ? 'failed' : outcome.reason
  if (outcome.kind === 'missing' || outcome.kind === 'expired') return 'expired'
  return outcome.kind === 'denied' ? 'denied' : 'failed'
}

/** Lists the other PCs of the account, pairs with them, and connects to them. */
export const createOtherPcs = (options: OtherPcsOptions) => {
  const { relayOrigin, userId, isSelf, emit, log } = options
  const store = pairedPcsIn(options.file)
  const links = new Map<string, Link>()
  const pairings = new Map<string, AbortController>()
  /** Incremented by `closeAll`, so that a `connect` in progress opens no connection afterwards. */
  let closings = 0

  const closeLink = (pcId: string) => {
    const link = links.get(pcId)
    links.delete(pcId)
    link?.stopper.abort()
    link?.conn.close()
  }

  const cancelPair = (pcId: string): void => {
    pairings.get(pcId)?.abort()
    pairings.delete(pcId)
  }

  const closeAll = (): void => {
    closings++
    for (const pcId of links.keys()) closeLink(pcId)
    for (const pcId of pairings.keys()) cancelPair(pcId)
  }

  /** The id of the signed-in user. Closes connections that belong to another user. */
  const requireSignedIn = (): string => {
    const owner = userId()
    if (!owner) {
      closeAll()
      throw new Error(SIGNED_OUT)
    }
    for (const [pcId, link] of links) if (link.owner !== owner) closeLink(pcId)
    return owner
  }

  const requireSameUser = (owner: string) => {
    if (userId() !== owner) throw new Error(SIGNED_OUT)
  }

  /**
   * Offline, an expired token cannot be renewed. That must not look like a sign-out, or the page would clear its list.
   */
  const freshRows = async () =>
    sortPcs(
      await options.listRows().catch((error: unknown) => {
        throw fields(error).message === SIGNED_OUT && userId() ? new Error(CLOUD_UNREACHABLE) : error
      }),
    )

  const otherRow = async (pcId: string) => (await freshRows()).find((row) => row.id === pcId && !isSelf(row))

  const sendPairingRequest = (row: PcRow, hostPublicKeyB64: string, knownDeviceId: string | null) => {
    const pc = { id: row.id, relayHostId: row.relay_host_id, hostPublicKeyB64 }
    const { call, label, sleep, now } = options
    return requestPairingWith(call, pc, label(), relayOrigin, knownDeviceId, sleep, now)
  }

  const finishPairing = (owner: string, row: PcRow, outcome: PairingOutcome): PairEnd['kind'] => {
    if (outcome.kind !== 'paired' || !outcome.offer.deviceToken) return pairEndKind(outcome)
    const { relayDeviceId, deviceToken, relay } = outcome.offer
    closeLink(row.id)
    store.save(owner, {
      pcId: row.id,
      relayHostId: row.relay_host_id,
      hostPublicKeyB64: row.host_public_key,
      relayDeviceId,
      deviceToken,
      credential: { kind: 'invite', token: relay.inviteToken },
    })
    return 'paired'
  }

  const pair = async (pcId: string): Promise<PairStart> => {
    const owner = requireSignedIn()
    cancelPair(pcId)
    const pairing = new AbortController()
    pairings.set(pcId, pairing)
    const isCurrent = () => !pairing.signal.aborted && userId() === owner

    const row = await otherRow(pcId)
    if (!isCurrent()) return { kind: 'failed' }
    if (!row) return { kind: 'unknown-pc' }
    const attempt = await sendPairingRequest(row, row.host_public_key, null)
    if (attempt.kind !== 'requested') return attempt
    if (!isCurrent()) return { kind: 'failed' }

    const end = (kind: PairEnd['kind']) => {
      if (!isCurrent()) return
      cancelPair(pcId)
      emit({ type: 'paired', pcId, result: { kind } })
      if (kind === 'paired') emit({ type: 'changed' })
    }
    attempt
      .wait(pairing.signal)
      .then((outcome) => isCurrent() && end(finishPairing(owner, row, outcome)))
      .catch((error: unknown) => {
        log(`pairing failed: ${errorMessage(error)}`)
        end('failed')
      })
    return { kind: 'requested', code: attempt.code }
  }

  const openLink = (owner: string, row: PcRow, entry: PairedPc): Link => {
    const { pcId, relayDeviceId } = entry
    const stopper = new AbortController()
    const isCurrent = () => !stopper.signal.aborted && userId() === owner
    let wasConnected = false
    let isInviting = false

    const saveCredential = (credential: RelayCredential | null) => {
      const stored = store.get(owner, pcId)
      if (!isCurrent() || stored?.relayDeviceId !== relayDeviceId) return
      try {
        store.save(owner, { ...stored, credential })
      } catch (error) {
        // The current connection still works with the credential in memory.
        log(`credential not saved: ${errorMessage(error)}`)
      }
    }

    /** Returns false if the request must be repeated. */
    const askForInvite = async (): Promise<boolean> => {
      const attempt = await sendPairingRequest(row, entry.hostPublicKeyB64, relayDeviceId)
      if (attempt.kind !== 'requested') return false
      const outcome = await attempt.wait(stopper.signal)
      if (!isCurrent()) return true
      if (outcome.kind === 'paired' && outcome.offer.relayDeviceId === relayDeviceId) {
        const token = outcome.offer.relay.inviteToken
        saveCredential({ kind: 'invite', token })
        conn.useInvite(token)
        return true
      }
      if (outcome.kind !== 'denied') return false
      store.forget(owner, pcId)
      closeLink(pcId)
      // The final state. The screen then offers to pair again.
      emit({ type: 'state', pcId, state: 'needs-approval' })
      emit({ type: 'changed' })
      return true
    }

    /**
     * Repeats the request, since the other PC may be off for longer than a request lasts. Without an answer the two
     * would have to be paired anew, which somebody at that PC must allow.
     */
    const askUntilAnswered = async () => {
      while (!(await askForInvite())) {
        const pauseMs = options.retryDelayMs?.('host-offline', 0) ?? REINVITE_PAUSE_MS
        await timer(pauseMs, undefined, { signal: stopper.signal, ref: false })
      }
    }

    const reinvite = () => {
      if (isInviting) return
      isInviting = true
      void askUntilAnswered()
        .catch((error: unknown) => stopper.signal.aborted || log(`reinvite failed: ${errorMessage(error)}`))
        .finally(() => {
          isInviting = false
        })
    }

    const conn = new RelayConnection({
      origin: relayOrigin,
      pc: { relayHostId: row.relay_host_id, hostPublicKeyB64: row.host_public_key },
      deviceToken: entry.deviceToken,
      credential: entry.credential,
      contractVersion: CONTRACT_VERSION,
      WebSocketImpl: options.WebSocketImpl,
      retryDelayMs: options.retryDelayMs,
      onCredential: (token) => saveCredential(token === null ? null : { kind: 'resume', token }),
      onNeedsReinvite: reinvite,
      onState(state) {
        emit({ type: 'state', pcId, state })
        if (state !== 'connected') return
        // Events were missed while disconnected. This one makes the page reload its lists.
        if (wasConnected) emit({ type: 'event', pcId, event: { type: 'project.changed' } })
        wasConnected = true
      },
      onEvent: (event) => emit({ type: 'event', pcId, event }),
    })
    return { conn, owner, stopper, reinvite }
  }

  const connect = async (pcId: string): Promise<RelayConnectionState> => {
    const owner = requireSignedIn()
    const closingsBefore = closings
    const row = await otherRow(pcId)
    requireSameUser(owner)
    if (closings !== closingsBefore) return 'closed'

    const entry = store.get(owner, pcId)
    if (!row || !entry) return 'needs-approval'
    if (entry.hostPublicKeyB64 !== row.host_public_key) {
      closeLink(pcId)
      return 'host-key-mismatch'
    }
    const link = links.get(pcId) ?? openLink(owner, row, entry)
    links.set(pcId, link)
    link.conn.resume()
    // Request an invite again, since the other PC may have been off when the last request expired.
    if (!entry.credential) link.reinvite()
    return link.conn.state
  }

  return {
    async list(): Promise<OtherPcsList> {
      const owner = requireSignedIn()
      const rows = await freshRows()
      requireSameUser(owner)
      const paired = new Set(store.all(owner).map(({ pcId }) => pcId))
      return {
        selfId: rows.find(isSelf)?.id ?? null,
        pcs: rows.map((row) => ({ ...row, paired: !isSelf(row) && paired.has(row.id) })),
      }
    },
    pair,
    cancelPair,
    connect,
    async call(pcId: string, method: string, params: object = {}): Promise<unknown> {
      requireSignedIn()
      if (!links.has(pcId)) await connect(pcId)
      const link = links.get(pcId)
      if (!link) throw new Error(NOT_CONNECTED)
      return link.conn.call(method, params, REPLY_TIMEOUT_MS.get(method))
    },
    async unpair(pcId: string): Promise<void> {
      const owner = requireSignedIn()
      const entry = store.get(owner, pcId)
      cancelPair(pcId)
      closeLink(pcId)
      store.forget(owner, pcId)
      emit({ type: 'changed' })
      if (!entry) return
      // The pairing is deleted here anyway; at worst, the other PC keeps an unused device.
      await options.call('pairing_revoke', { pc: pcId, device_id: entry.relayDeviceId }).catch(() => {})
    },
    closeAll,
  }
}

export type OtherPcs = ReturnType<typeof createOtherPcs>
