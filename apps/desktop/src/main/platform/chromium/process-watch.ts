import type { ProcessGone } from '../desktop-platform'
import type { Session } from './devtools'

const POLL_MS = 10_000

/** The helpers that live as long as the browser; its other ones come and go by design. */
const LASTING = ['GPU', 'network.mojom.NetworkService']

/** Tells of the browser's processes that end while it runs, until `ended`. */
export function watchProcesses(
  browser: Session,
  ended: Promise<unknown>,
  gone: (process: ProcessGone) => void,
): void {
  browser.on('Target.targetCrashed', ({ status, errorCode }) =>
    gone({ name: 'page', reason: status, exitCode: errorCode }),
  )
  browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {}) // the browser has gone

  // The browser reports nothing about its helpers: one that is no longer listed has ended.
  let known: { id: number; type: string }[] = []
  const compare = async () => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
    for (const { id, type } of known) {
      if (!processInfo.some((one) => one.id === id)) gone({ name: type, reason: 'unknown', exitCode: null })
    }
    known = processInfo.filter(({ type }) => LASTING.includes(type))
  }
  const timer = setInterval(() => compare().catch(() => {}), POLL_MS).unref() // the browser has gone
  void ended.then(() => clearInterval(timer))
}
