const SLICE_MS = 8

/** A message, since timers slow down to one a second in a hidden window. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/** Shared, so that many short loops in a row pause too. */
let sliceStart = 0

/** Goes through the items, and every few milliseconds lets the page handle keys and draw. */
export async function* inTimeSlices<Item>(items: Iterable<Item>): AsyncGenerator<Item> {
  for (const item of items) {
    yield item
    if (performance.now() - sliceStart < SLICE_MS) continue
    await nextTask()
    sliceStart = performance.now()
  }
}
