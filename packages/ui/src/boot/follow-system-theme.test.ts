import { expect, test } from 'vitest'
import { followSystemTheme } from './follow-system-theme'

test('the page is dark exactly while the system is, until told to stop', () => {
  const marks = new Map<string, string>()
  const root = {
    setAttribute: (name: string, value: string) => marks.set(name, value),
    removeAttribute: (name: string) => marks.delete(name),
  }
  const media = Object.assign(new EventTarget(), { matches: true })
  const turn = (dark: boolean) => {
    media.matches = dark
    media.dispatchEvent(new Event('change'))
  }

  const stop = followSystemTheme(root, media as unknown as MediaQueryList)
  expect(marks.get('data-theme')).toBe('dark')
  turn(false)
  expect(marks.has('data-theme')).toBe(false)
  stop()
  turn(true)
  expect(marks.has('data-theme')).toBe(false)
})
