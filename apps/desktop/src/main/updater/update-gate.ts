interface GateOptions {
  isBusy(): boolean
  /** Whether the person is using the application. An update never interrupts that. */
  inUse(): boolean
  now(): number
  install(reason: 'idle' | 'overdue'): void
  maxDeferMs?: number
}

const DAY_MS = 24 * 3600_000

/** Installs a downloaded update once: as soon as the application is idle, or when the update has waited too long. */
export const createUpdateGate = ({ isBusy, inUse, now, install, maxDeferMs = DAY_MS }: GateOptions) => {
  let downloadedAt: number | undefined
  let installed = false
  /** Installs the update if that is possible now. */
  const poke = (): void => {
    if (installed || downloadedAt === undefined || inUse()) return
    const busy = isBusy()
    if (busy && now() - downloadedAt < maxDeferMs) return
    installed = true
    install(busy ? 'overdue' : 'idle')
  }
  const downloaded = (): void => {
    downloadedAt ??= now()
    poke()
  }
  return { downloaded, poke }
}
