import type { Locator } from 'playwright-core'
import { vi } from 'vitest'
import { pageIn } from './foreign-frame'

type Point = { x: number; y: number }

/**
 * Uses a design frame as a person does, with the real mouse and keyboard. Positions and distances are in the design's
 * own pixels, however the frame is scaled. Each action looks up the frame anew, so it also works after an edit has
 * replaced the frame.
 */
export const drivenDesign = (frame: Locator) => {
  const page = frame.page()
  const find = (selector: string) => pageIn(frame).locator(selector)

  const inWindow = ({ x, y }: Point) =>
    frame.evaluate(
      (element: HTMLElement, point) => {
        const box = element.getBoundingClientRect()
        const scale = box.width / element.offsetWidth
        return [box.x + point.x * scale, box.y + point.y * scale] as const
      },
      { x, y },
    )

  const placeOf = async (target: string | Point): Promise<Point> =>
    typeof target === 'string'
      ? find(target).evaluate((element) => {
          const { x, y, width, height } = element.getBoundingClientRect()
          return { x: x + width / 2, y: y + height / 2 }
        })
      : target

  /**
   * The browser sends pointer events to a new frame only after the frame has been drawn, so this retries until one
   * arrives. The pointer must move each time, and the frame may be replaced meanwhile.
   */
  const hover = async (target: string | Point) => {
    await find('html').evaluate((root) => root.removeAttribute('data-test-pointer'))
    await vi.waitFor(async () => {
      await find('html').evaluate((root) =>
        addEventListener('pointermove', () => root.toggleAttribute('data-test-pointer', true), {
          once: true,
        }),
      )
      const [x, y] = await inWindow(await placeOf(target))
      await page.mouse.move(x + 1, y)
      await page.mouse.move(x, y)
      await find('html[data-test-pointer]').waitFor({ state: 'attached', timeout: 200 })
    })
  }

  const click = async (target: string | Point, clicks = 1) => {
    await hover(target)
    for (let clickCount = 1; clickCount <= clicks; clickCount++) {
      await page.mouse.down({ clickCount })
      await page.mouse.up({ clickCount })
    }
  }

  /** `during` runs before the mouse button is released. */
  const drag = async (target: string | Point, dx: number, dy: number, during?: () => Promise<unknown>) => {
    await hover(target)
    const { x, y } = await placeOf(target)
    await page.mouse.down()
    await page.mouse.move(...(await inWindow({ x: x + dx, y: y + dy })), { steps: 4 })
    await during?.()
    await page.mouse.up()
  }

  const startText = async (selector: string) => {
    await click(selector, 2)
    await find('[data-pmx-editing]:focus').waitFor()
  }

  /** Replaces the selected text, and waits until the frame has reported the typing to its host. */
  const typeOver = async (text: string) => {
    await page.keyboard.insertText(text)
    await find('html').evaluate(() => {})
    // A test cannot see when the report has arrived, so wait far longer than it takes.
    await page.evaluate('new Promise((resolve) => setTimeout(resolve, 500))')
  }

  return {
    find,
    /** The middle of an element, in coordinates of the window. */
    placeInWindow: async (selector: string) => inWindow(await placeOf(selector)),
    hover,
    click,
    drag,
    startText,
    typeOver,
    /** Waits until the page has switched to the host's mode. Touch counts as "edit". */
    inMode: (mode: 'pick' | 'edit') => find(`html[data-pmx-${mode}]`).waitFor({ state: 'attached' }),
    resize: async (selector: string, dw: number, dh: number) => {
      await click(selector)
      await drag('pelmoria-overlays .handle', dw, dh)
    },
    retype: async (selector: string, text: string) => {
      await startText(selector)
      await page.keyboard.insertText(text)
      await page.keyboard.press('Enter')
    },
  }
}
