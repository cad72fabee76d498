/** A PC of the account: a row of the cloud's table "pcs". */
export interface PcRow {
  id: string
  name: string
  /** The account's main PC. */
  is_default: boolean
  remote_enabled: boolean
  /** Time of the last heartbeat. */
  last_seen_at: string | null
  relay_host_id: string
  host_public_key: string
  created_at: string
}

export const PC_COLUMNS =
  'id, name, is_default, remote_enabled, last_seen_at, relay_host_id, host_public_key, created_at'

/** A PC counts as online until it misses three heartbeats. */
const ONLINE_MS = 90_000

type Seen = Pick<PcRow, 'last_seen_at'>

/** A PC that was never online sorts last. */
const seenAt = ({ last_seen_at }: Seen): number => Date.parse(last_seen_at ?? '') || Number.MIN_SAFE_INTEGER

export const isOn = (row: Seen, now = Date.now()): boolean => now - seenAt(row) < ONLINE_MS

/** The main PC first, then by last heartbeat, so that online PCs come before offline ones. */
export const sortPcs = <Row extends Seen & Pick<PcRow, 'is_default'>>(rows: readonly Row[]): Row[] =>
  [...rows].sort((a, b) => Number(b.is_default) - Number(a.is_default) || seenAt(b) - seenAt(a))
