import { setTimeout as pause } from 'node:timers/promises'
import type { Frame, FrameLocator, Locator, Page } from 'playwright-core'

/** The element around a `ForeignFrame` with this name, or with any. */
export const foreignFrame = (place: Page | Locator, name?: string): Locator =>
  place.locator(name === undefined ? '[data-foreign-frame]' : `[data-foreign-frame="${name}"]`)

/** Selectors do not find a frame in a closed shadow root. So this searches the browser's list of frames. */
const frameIn = async (box: Locator): Promise<Frame> => {
  const holder = await box.elementHandle()
  const isInBox = async (frame: Frame) => {
    const element = await frame.frameElement()
    return element.evaluate(
      (node, holder) => (node.getRootNode() as { host?: unknown }).host === holder,
      holder,
    )
  }
  const frames = box.page().mainFrame().childFrames()
  const checks = frames.map((frame) => isInBox(frame).catch(() => false)) // The frame may have just been removed.
  const frame = frames[(await Promise.all(checks)).indexOf(true)]
  if (frame) return frame
  await pause(20)
  return frameIn(box)
}

const USES = ['click', 'press']

/** The browser often never confirms a press that has removed its own frame. */
const failsOnceRemoved = (frame: Frame): Promise<never> =>
  frame
    .page()
    .waitForEvent('framedetached', { predicate: (removed) => removed === frame, timeout: 0 })
    .then(() => Promise.reject(new Error('The frame was removed.')))

/** Methods that return another locator, and do not access the page yet. */
const NARROWS = /^(locator|frameLocator|contentFrame|getBy\w+|first|last|nth|filter)$/

/**
 * The page in such an element. Like a locator, it always uses the current frame, also when a changed file has replaced
 * it.
 */
export const pageIn = (box: Locator): FrameLocator => {
  type Find = (frame: Frame) => Record<string, (...args: unknown[]) => object>
  const act = async (find: Find, name: string, args: unknown[]): Promise<unknown> => {
    const frame = await frameIn(box)
    const isUse = USES.includes(name)
    try {
      const action = find(frame)[name]?.(...args)
      return await (isUse ? Promise.race([action, failsOnceRemoved(frame)]) : action)
    } catch (error) {
      if (!frame.isDetached()) throw error
      const isDone = isUse && (await box.count()) === 0
      return isDone ? undefined : act(find, name, args)
    }
  }
  const lazily = (find: Find): object =>
    new Proxy(
      {},
      {
        get: (_, name) =>
          typeof name === 'string' && name !== 'then'
            ? (...args: unknown[]) =>
                NARROWS.test(name)
                  ? lazily((frame) => find(frame)[name]?.(...args) as ReturnType<Find>)
                  : act(find, name, args)
            : undefined,
      },
    )
  return lazily((frame) => frame as unknown as ReturnType<Find>) as FrameLocator
}
