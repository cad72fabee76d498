const SLICE_MS = 8

/** Waits for the next task. Uses a message, since browsers slow timers in a hidden window to one per second. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/** When the current time slice began. Shared by all loops, so that many short loops in a row pause too. */
let sliceStart = 0

/** Iterates over the items, and pauses every few milliseconds so that the page can handle keys and render. */
export async function* inTimeSlices<Item>(items: Iterable<Item>): AsyncGenerator<Item> {
  for (const item of items) {
    yield item
    if (performance.now() - sliceStart < SLICE_MS) continue
    await nextTask()
    sliceStart = performance.now()
  }
}
