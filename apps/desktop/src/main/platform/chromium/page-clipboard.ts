import type { Session } from './devtools'

/** Reads and writes the system's clipboard through one of our pages. */
export const pageClipboard = (session: Session) => {
  const run = async (call: string): Promise<unknown> => {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression: `navigator.clipboard.${call}`,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** The browser refuses the clipboard to a page without the focus, so focus is emulated for the page. */
  const runWithFocus = (call: string) =>
    run(call).catch(async () => {
      await session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
      return run(call).finally(() => session.send('Emulation.setFocusEmulationEnabled', { enabled: false }))
    })

  return {
    write: async (text: string) => void (await runWithFocus(`writeText(${JSON.stringify(text)})`)),
    read: async () => String(await runWithFocus('readText()')),
  }
}
