import { afterEach, expect, test, vi } from 'vitest'
import { restCaret } from './rest-caret'

afterEach(() => vi.useRealTimers())

test('the caret rests ten seconds after the last key, and blinks again from the next one', () => {
  vi.useFakeTimers()
  const styles = new Set<string>()
  const activeElement = {
    style: {
      setProperty: (name: string) => styles.add(name),
      removeProperty: (name: string) => styles.delete(name),
    },
  } as unknown as HTMLElement
  const page = Object.assign(new EventTarget(), { activeElement })
  restCaret(page as unknown as Document)

  page.dispatchEvent(new Event('focusin'))
  vi.advanceTimersByTime(9000)
  page.dispatchEvent(new Event('keydown'))
  vi.advanceTimersByTime(9000)
  page.dispatchEvent(new Event('compositionupdate')) // Korean
  vi.advanceTimersByTime(9000)
  expect(styles.size).toBe(0)
  vi.advanceTimersByTime(1000)
  expect(styles).toContain('caret-animation')
  page.dispatchEvent(new Event('keydown'))
  expect(styles.size).toBe(0)
})
