// Tells the chat what the person does in this frame. The foreign script that runs here later can post the same messages
// and replace any global, so each report carries a secret that only this module and the chat know, and nothing here
// looks anything up once that script runs.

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

// The first message of the frame, which is why the chat can believe it.
report('hello')

/** Call it before the foreign script runs, and after `document.open`, which removes all listeners. */
export const reportActs = () => {
  // Not "click" or "submit": a script can make the browser raise those as trusted. `isTrusted` cannot be replaced.
  for (const type of ['mousedown', 'mouseup'] as const) {
    addEventListener(type, (event) => event.isTrusted && report(type), true)
  }
  for (const type of ['keydown', 'keyup'] as const) {
    addEventListener(type, (event) => event.isTrusted && !repeats(event) && report(type, keyOf(event)), true)
  }
}
