import { isDeepStrictEqual } from 'node:util'
import type { SecretValue } from '@pelmoria/contract'
import type { Clock, Timer } from '../../core'
import { SecretScanner } from './secret-scanner'

/** A closed vault is asked again only after this time, since every tool call needs the scanner. */
const BACK_OFF_MS = 30_000
/** An import stores its logins one by one, so building waits for a pause. */
const PREPARE_AFTER_MS = 200
const NO_SCAN = new SecretScanner([])

/** Keeps the scanner of the leak check until the vault changes. */
export class ScannerCache {
  private vaultScan: SecretScanner | null = null
  /** The last one that was built, which outlives a drop: most writes change no value. */
  private built = NO_SCAN
  /** The last one for a run that hides more than the vault's secrets, namely a username. */
  private builtForRun = NO_SCAN
  private preparing?: { timer: Timer; stopper: AbortController }
  private vaultClosedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly store: { secretValues(): SecretValue[] | null },
    private readonly clock: Clock,
  ) {}

  /** It finds nothing while the vault is closed. */
  vaultScanner(): SecretScanner {
    if (this.vaultScan) return this.vaultScan
    if (this.clock.now() - this.vaultClosedAt < BACK_OFF_MS) return NO_SCAN
    const values = this.store.secretValues()
    if (!values) {
      this.vaultClosedAt = this.clock.now()
      return NO_SCAN
    }
    if (!isDeepStrictEqual(values, this.built.values)) this.built = new SecretScanner(values)
    this.vaultScan = this.built
    return this.built
  }

  /** The scanner as soon as it can search without holding the engine up. */
  async readyScanner(): Promise<SecretScanner> {
    for (;;) {
      const scanner = this.vaultScanner() // another one if a value was stored during the wait
      const building = scanner.building()
      if (!building) return scanner
      await building
    }
  }

  /** For a run. Building takes long for many or large values, so a scanner over the same ones is used again. */
  scannerOf(values: readonly SecretValue[]): SecretScanner {
    const known = [this.built, this.builtForRun].find((one) => isDeepStrictEqual(values, one.values))
    if (known) return known
    this.builtForRun = new SecretScanner(values)
    return this.builtForRun
  }

  /** The vault was written. */
  drop(): void {
    this.vaultScan = null
    this.builtForRun = NO_SCAN
    this.endBackOff()
  }

  /** Builds the scanner in the background, so that the next tool call does not hold the engine up with it. */
  prepare(): void {
    this.stop()
    const stopper = new AbortController()
    const build = async () => this.vaultScanner().prepare(stopper.signal)
    // A failure comes up again at the next tool call, which reports it.
    const timer = this.clock.setTimeout(() => build().catch(() => {}), PREPARE_AFTER_MS)
    timer.unref?.()
    this.preparing = { timer, stopper }
  }

  stop(): void {
    if (!this.preparing) return
    this.clock.clearTimeout(this.preparing.timer)
    this.preparing.stopper.abort()
    this.preparing = undefined
  }

  /** The vault was seen open. */
  endBackOff(): void {
    this.vaultClosedAt = Number.NEGATIVE_INFINITY
  }
}
