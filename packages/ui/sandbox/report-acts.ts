// Reports to the chat that the person used this frame. The foreign script that runs here later can send the same
// messages and replace any global. So each report carries a secret that only this module and the chat know, and this
// module looks up no global once that script runs.

const host = parent
const secret = crypto.getRandomValues(new Uint32Array(4)).join()

const report = (type: string, key?: string) =>
  host.postMessage({ source: 'pelmoria-acts', secret, type, key }, '*')

const readerOf = <Name extends keyof KeyboardEvent>(
  name: Name,
): ((event: KeyboardEvent) => KeyboardEvent[Name]) =>
  Function.prototype.call.bind(
    Object.getOwnPropertyDescriptor(KeyboardEvent.prototype, name)?.get as () => unknown,
  )

const keyOf = readerOf('key')
const repeats = readerOf('repeat')

// The chat can trust this message, since it is the frame's first one.
report('hello')

/** Call it before the foreign script runs, and after `document.open`, which removes all listeners. */
export const reportActs = () => {
  // Not "click" or "submit": scripts can make the browser dispatch those as trusted events. `isTrusted` itself cannot
  // be faked.
  for (const type of ['mousedown', 'mouseup'] as const) {
    addEventListener(type, (event) => event.isTrusted && report(type), true)
  }
  for (const type of ['keydown', 'keyup'] as const) {
    addEventListener(type, (event) => event.isTrusted && !repeats(event) && report(type, keyOf(event)), true)
  }
}
