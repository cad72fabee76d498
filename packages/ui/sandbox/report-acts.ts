// Reports to the chat that the person used this frame. The foreign script that runs here later can replace any global,
// so nothing here looks one up once that script runs.

const readerOf = <Name extends keyof KeyboardEvent>(
  name: Name,
): ((event: KeyboardEvent) => KeyboardEvent[Name]) =>
  Function.prototype.call.bind(
    Object.getOwnPropertyDescriptor(KeyboardEvent.prototype, name)?.get as () => unknown,
  )

const keyOf = readerOf('key')
const repeats = readerOf('repeat')

/**
 * Begins the reports. A view of a tool can send the same messages, so each carries a secret that only this module and the
 * chat know. The returned function listens: call it before the foreign script runs, and after `document.open`, which
 * removes all listeners.
 */
export const actReports = (post: (message: object) => void): (() => void) => {
  const secret = crypto.getRandomValues(new Uint32Array(4)).join()
  const report = (type: string, key?: string) => post({ source: 'pelmoria-acts', secret, type, key })
  // The chat can trust this message, since it is the frame's first one.
  report('hello')
  return () => {
    // Not "click" or "submit": scripts can make the browser dispatch those as trusted events. `isTrusted` itself cannot
    // be faked.
    for (const type of ['mousedown', 'mouseup'] as const) {
      addEventListener(type, (event) => event.isTrusted && report(type), true)
    }
    for (const type of ['keydown', 'keyup'] as const) {
      addEventListener(
        type,
        (event) => event.isTrusted && !repeats(event) && report(type, keyOf(event)),
        true,
      )
    }
  }
}
