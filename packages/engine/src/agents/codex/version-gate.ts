/*
 * Refuses a Codex program whose version, read from its user agent, is below the minimum.
 */
import { UNKNOWN_VERSION } from '../gates'
import type { GateRefusal } from '../launch'
import { isAtLeast } from '../versions'
import { CODEX_COPY } from './texts'

const CODEX_MIN_CLI = '0.155.0'

/** The version in the app server's user agent, such as "pelmoria/0.177.3 (…)". */
export const codexVersion = (userAgent: unknown): string | null =>
  /\/(\d+\.\d+\.\d+)/.exec(typeof userAgent === 'string' ? userAgent : '')?.[1] ?? null

export const versionGate = (userAgent: unknown): GateRefusal | null => {
  const version = codexVersion(userAgent)
  if (isAtLeast(version, CODEX_MIN_CLI)) return null
  // A user agent without a slash and a three-part number yields no version, so the note needs a
  // substitute.
  return { state: 'old', note: CODEX_COPY.old(version ?? UNKNOWN_VERSION, CODEX_MIN_CLI) }
}
