import { isDeepStrictEqual } from 'node:util'
import type { SecretValue } from '@pelmoria/contract'
import { type Clock, startTimer } from '../../core'
import { SecretScanner } from './secret-scanner'

/** After a failed read, the vault is read again only after this time, since every tool call needs the scanner. */
const BACK_OFF_MS = 30_000
/** An import stores its logins one by one, so the scanner is built only after a pause. */
const PREPARE_AFTER_MS = 200
const NO_SCAN = new SecretScanner([])

/** Caches the scanner that searches tool calls for secrets, until the vault changes. */
export class ScannerCache {
  private vaultScan: SecretScanner | null = null
  /** The last scanner. `invalidate` does not clear it, since most writes change no secret value. */
  private lastScanner = NO_SCAN
  /**
   * The last scanner that `scannerOf` built for a run. It also hides values that are not secret, such as a username.
   */
  private lastRunScanner = NO_SCAN
  private stopPreparing = () => {}
  private vaultClosedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly store: { secretValues(): SecretValue[] | null },
    private readonly clock: Clock,
  ) {}

  /** The current scanner, perhaps not completely built. While the vault is closed, one that finds nothing. */
  vaultScanner(): SecretScanner {
    if (this.vaultScan) return this.vaultScan
    if (this.clock.now() - this.vaultClosedAt < BACK_OFF_MS) return NO_SCAN
    const values = this.store.secretValues()
    if (!values) {
      this.vaultClosedAt = this.clock.now()
      return NO_SCAN
    }
    if (!isDeepStrictEqual(values, this.lastScanner.values)) this.lastScanner = new SecretScanner(values)
    this.vaultScan = this.lastScanner
    return this.lastScanner
  }

  /** Resolves with the scanner when it can search without blocking the engine. */
  async readyScanner(): Promise<SecretScanner> {
    for (;;) {
      const scanner = this.vaultScanner() // a different one if a value was stored during the wait
      const building = scanner.whenSearchable()
      if (!building) return scanner
      await building
    }
  }

  /**
   * The scanner for a run. Building one for many or large values takes long, so one with the same values is used again.
   */
  scannerOf(values: readonly SecretValue[]): SecretScanner {
    const known = [this.lastScanner, this.lastRunScanner].find((one) => isDeepStrictEqual(values, one.values))
    if (known) return known
    this.lastRunScanner = new SecretScanner(values)
    return this.lastRunScanner
  }

  /** Call after each write to the vault. */
  invalidate(): void {
    this.vaultScan = null
    this.lastRunScanner = NO_SCAN
    this.endBackOff()
  }

  /** Builds the scanner in the background, so that the next tool call does not block the engine. */
  prepare(): void {
    this.stop()
    const stopper = new AbortController()
    const build = async () => this.vaultScanner().prepare(stopper.signal)
    // Ignore an error here: the next tool call fails in the same way and reports it.
    const cancel = startTimer(this.clock, PREPARE_AFTER_MS, () => build().catch(() => {}))
    this.stopPreparing = () => {
      cancel()
      stopper.abort()
    }
  }

  stop(): void {
    this.stopPreparing()
  }

  /** Call when the vault was found open. */
  endBackOff(): void {
    this.vaultClosedAt = Number.NEGATIVE_INFINITY
  }
}
