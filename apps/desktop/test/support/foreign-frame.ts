import { setTimeout as pause } from 'node:timers/promises'
import type { Frame, FrameLocator, Locator, Page } from 'playwright-core'

/** The box of a `ForeignFrame`, of that name or any. */
export const foreignFrame = (place: Page | Locator, name?: string): Locator =>
  place.locator(name === undefined ? '[data-foreign-frame]' : `[data-foreign-frame="${name}"]`)

/** A frame in a closed shadow root appears in no selector, only in the browser's list. */
const frameIn = async (box: Locator): Promise<Frame> => {
  const holder = await box.elementHandle()
  const isInBox = async (frame: Frame) => {
    const element = await frame.frameElement()
    return element.evaluate((frame, box) => (frame.getRootNode() as { host?: unknown }).host === box, holder)
  }
  const frames = box.page().mainFrame().childFrames()
  const checks = frames.map((frame) => isInBox(frame).catch(() => false)) // one that has just gone
  const frame = frames[(await Promise.all(checks)).indexOf(true)]
  if (frame) return frame
  await pause(20)
  return frameIn(box)
}

/** What gives another locator, without looking at the page yet. */
const NARROWS = /^(locator|frameLocator|contentFrame|getBy\w+|first|last|nth|filter)$/

/** The page in such a box. Like a locator it follows the box to its next frame, when the file has changed for instance. */
export const pageIn = (box: Locator): FrameLocator => {
  type Find = (frame: Frame) => Record<string, (...args: unknown[]) => object>
  const act = async (find: Find, name: string, args: unknown[]): Promise<unknown> => {
    const frame = await frameIn(box)
    try {
      return await find(frame)[name]?.(...args)
    } catch (error) {
      if (!frame.isDetached()) throw error
      return act(find, name, args)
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
