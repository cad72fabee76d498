/*
 * Turns what is known about another PC into short texts for the picker, the status line and the
 * pairing sheet. An entry for this PC skips the checks; the others pass through pcStatus, which
 * also tells whether they are reachable. States and kinds without a text of their own fall back to
 * a general one.
 */
import { isOn, type PairEnd, type PairStart, type PcRow, type RelayConnectionState } from '@pelmoria/contract'
import { ago } from '../kit'
import { PCS } from './texts'

const DAY_MS = 86_400_000

export type PickerEntry = { pc: PcRow; paired: boolean; self?: boolean }

export const relativeTime = (iso: string | null, now: number): string => {
  // A missing time and an unreadable one both end up as NaN here.
  const at = Date.parse(iso ?? '')
  if (Number.isNaN(at)) return PCS.neverSeen
  // Counts elapsed time, not calendar days: 172,799 seconds floor to 1 day, while 172,800 give 2
  // and go to `ago`.
  return Math.floor((now - at) / DAY_MS) === 1 ? PCS.yesterday : ago(at, now)
}

const pcStatus = (pc: PcRow, paired: boolean, now: number) => {
  // Checked first, so a PC that is off shows when it was last seen even if its remote access is
  // disabled too.
  if (!isOn(pc, now)) return { text: PCS.off(relativeTime(pc.last_seen_at, now)), reachable: false }
  if (!pc.remote_enabled) return { text: PCS.remoteOff, reachable: false }
  return { text: paired ? PCS.on : `${PCS.on} · ${PCS.firstConnect}`, reachable: true }
}

export const pickerStatus = ({ pc, paired, self }: PickerEntry, now: number) =>
  self ? { text: `${PCS.thisPc} · ${PCS.on}`, reachable: true } : pcStatus(pc, paired, now)

export const statusLineText = (state: RelayConnectionState | undefined, pc: string): string => {
  const texts: { [State in RelayConnectionState]?: string } = {
    connected: PCS.connected(pc),
    'host-offline': PCS.hostOffline(pc),
    'needs-approval': PCS.needsApproval,
    'host-key-mismatch': PCS.keyMismatch,
    reconnecting: PCS.reconnecting,
  }
  return (state && texts[state]) ?? PCS.connecting
}

/** Why a pairing could not start, or how it ended without success. */
export const pairEndText = ({ kind }: PairStart | PairEnd, pc: string): string => {
  const texts: { [Kind in typeof kind]?: string } = {
    'rate-limited': PCS.rateLimited,
    'not-enabled': PCS.turnOnRemote(pc),
    denied: PCS.denied,
    expired: PCS.expired,
    'bad-seal': PCS.badSeal,
    'host-failed': PCS.hostFailed(pc),
  }
  return texts[kind] ?? PCS.failed
}
