// The time from the key press to the frame in which the next slide has begun to move.
import { setTimeout as pause } from 'node:timers/promises'
import { foreignFrame } from '../test/support/foreign-frame'
import { openDeckToShow } from '../test/support/slides-show'

const MOVES = 15
/** The shortest time that a speaker stays on a slide. The transition is over by then. */
const STAY_MS = 800

const { page, button, openDeck, ...opened } = await openDeckToShow(20)

const NEXT_MOVE = `globalThis.moved = new Promise((resolve) => {
  const current = () => document.querySelector('[data-slide][aria-hidden=false]').dataset.slide
  const before = current()
  addEventListener('keyup', () => resolve(null), { once: true, capture: true })
  requestAnimationFrame(function look() {
    if (current() === before) return requestAnimationFrame(look)
    resolve(performance.now() - pressedAt)
  })
}), null`

export default {
  'the move to the next slide, from the key': {
    aim: 50,
    run: async () => {
      await openDeck()
      // Added before the show's own listener, which stops every key event.
      await page.evaluate(
        `addEventListener('keydown', (event) => { globalThis.pressedAt = event.timeStamp }, true)`,
      )
      await button('발표').click()
      await foreignFrame(page.locator('[data-slide]')).first().waitFor()
      const times: number[] = []
      for (let presses = 0; times.length < MOVES && presses < 60; presses++) {
        await pause(STAY_MS)
        await page.evaluate(NEXT_MOVE)
        await page.keyboard.press('ArrowRight', { delay: 300 })
        // Null if the key only revealed the next step of the same slide.
        const ms = await page.evaluate<number | null>('moved')
        if (ms !== null) times.push(ms)
      }
      return times.sort((a, b) => a - b)[times.length >> 1]
    },
  },
}

export const close = opened.close
