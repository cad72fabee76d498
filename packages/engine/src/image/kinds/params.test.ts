/*
 * Runs one chain of parameter checks over good and bad input and expects the message of the first
 * fault, or null if there is none. Several values lie on or just beyond a limit: gamma 0.2 and
 * size 8 pass, gamma 0.1 does not.
 */
import { expect, it } from 'vitest'
import { first, only, optBool, optColor, optEnum, optInt, optNum } from './params'

it.each([
  [{}, null],
  [{ seed: 1, size: 9 }, 'unknown param "seed" (allowed: gamma, size, flip, mode, color)'],
  [{ gamma: 0.2, size: 8, flip: false, mode: 'fit', color: ' #F80 ' }, null],
  [{ gamma: 0.1 }, 'gamma must be a number 0.2–5'],
  [{ gamma: '2' }, 'gamma must be a number 0.2–5'],
  [{ gamma: Number.NaN }, 'gamma must be a number 0.2–5'],
  [{ size: 1.5 }, 'size must be an integer 1–8'],
  [{ size: null }, 'size must be an integer 1–8'],
  [{ flip: 'true' }, 'flip must be true or false'],
  [{ mode: 'toString' }, 'mode must be one of fit, fill'],
  [{ color: 'red', mode: 1 }, 'mode must be one of fit, fill'],
  [{ color: '#1234' }, 'color must be a colour like "#ff8800" or "#00000080"'],
])('reports the first fault of %j', (params, fault) => {
  // The order matters: `{ color: 'red', mode: 1 }` is reported for its mode, since that check
  // stands before the one for colour.
  const checked = first(
    only(params, ['gamma', 'size', 'flip', 'mode', 'color']),
    optNum(params, 'gamma', 0.2, 5),
    optInt(params, 'size', 1, 8),
    optBool(params, 'flip'),
    optEnum(params, 'mode', ['fit', 'fill']),
    optColor(params, 'color'),
  )
  expect(checked).toBe(fault)
})

it('names "none" where a kind takes no parameters', () => {
  expect(only({ a: 1 }, [])()).toBe('unknown param "a" (allowed: none)')
})
