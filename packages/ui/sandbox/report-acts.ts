// Reports to the chat that the person used this frame. The foreign script that runs here later can replace any global,
// so nothing here looks one up once that script runs.

import { postToHost } from './host'

const readerOf = <Name extends keyof KeyboardEvent>(
  name: Name,
): ((event: KeyboardEvent) => KeyboardEvent[Name]) =>
  Function.prototype.call.bind(
    Object.getOwnPropertyDescriptor(KeyboardEvent.prototype, name)?.get as () => unknown,
  )

const keyOf = readerOf('key')
const isRepeat = readerOf('repeat')

const report = (type: string, key?: string) => postToHost({ source: 'pelmoria-acts', type, key })

/**
 * Reports the person's clicks and keys in this frame. Call it before the foreign script runs, and after
 * `document.open`, which removes all listeners.
 */
export const reportActs = () => {
  // Not "click" or "submit": scripts can make the browser dispatch those as trusted events. `isTrusted` itself cannot
  // be faked.
  for (const type of ['mousedown', 'mouseup'] as const) {
    addEventListener(type, (event) => event.isTrusted && report(type), true)
  }
  for (const type of ['keydown', 'keyup'] as const) {
    addEventListener(type, (event) => event.isTrusted && !isRepeat(event) && report(type, keyOf(event)), true)
  }
}
