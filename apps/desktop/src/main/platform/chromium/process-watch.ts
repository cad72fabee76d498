import type { ProcessGone } from '../desktop-platform'
import type { Session } from './devtools'

const POLL_MS = 10_000

/** Helper processes that should run as long as the browser. Others start and end all the time. */
const LASTING = ['GPU', 'network.mojom.NetworkService']

/** Reports pages that crash and lasting helper processes that end, until `ended` resolves. */
export function watchProcesses(
  browser: Session,
  ended: Promise<unknown>,
  gone: (process: ProcessGone) => void,
): void {
  browser.on('Target.targetCrashed', ({ status, errorCode }) =>
    gone({ name: 'page', reason: status, exitCode: errorCode }),
  )
  browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {}) // the browser has ended

  // The browser raises no event when a helper process ends, so compare its process list.
  let known: { id: number; type: string }[] = []
  const reportEndedProcesses = async () => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
    for (const { id, type } of known) {
      if (!processInfo.some((one) => one.id === id)) gone({ name: type, reason: 'unknown', exitCode: null })
    }
    known = processInfo.filter(({ type }) => LASTING.includes(type))
  }
  const timer = setInterval(() => reportEndedProcesses().catch(() => {}), POLL_MS).unref() // the browser has ended
  void ended.then(() => clearInterval(timer))
}
