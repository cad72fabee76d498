import { expect, test } from 'vitest'
import { FrameActs } from './frame-acts'

/**
 * Plays reports such as "keydown:Enter", "leave", "wait" (three seconds) and "take" (the frame uses the act). Returns
 * whether there was an act at each "take".
 */
const play = (steps: string) => {
  const acts = new FrameActs()
  const taken: boolean[] = []
  let now = 0
  for (const [step, key] of steps.split(', ').map((step) => step.split(':'))) {
    if (step === 'wait') now += 3000
    else if (step === 'leave') acts.personLeft()
    else if (step === 'take') taken.push(acts.consume(now))
    else acts.recordEvent(step, key, now)
  }
  return taken
}

test.each([
  ['mousedown, take, mouseup, take', [true, false]],
  ['mousedown, mouseup, mousedown, mouseup, take, take', [true, false]],
  ['mousedown, wait, mouseup, take', [true]],
  ['mousedown, mouseup, wait, take', [false]],
  ['mousedown, mouseup, leave, take', [false]],
  ['keyup:Tab, take, keydown:Enter, take, keydown: , keyup: , take', [false, true, true]],
  ['keydown:Enter, take', [false]],
  ['mousedown, leave, keydown:Enter, take', [false]],
  ['keyup:Tab, keydown:Process, keydown: , take, keydown:Enter, take', [false, true]],
])('%s gives %j', (steps, taken) => {
  expect(play(steps)).toEqual(taken)
})
