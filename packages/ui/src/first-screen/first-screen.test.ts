import { afterEach, expect, test, vi } from 'vitest'
import { endFirstScreen, takeFirstField } from '.'

afterEach(() => vi.unstubAllGlobals())

const stubScreen = (field?: object) => {
  const screen = { querySelector: () => field, remove: vi.fn() }
  vi.stubGlobal('document', { getElementById: () => screen })
  return screen
}

test('the application opens with a full storage', () => {
  const screen = stubScreen()
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { setItem })
  endFirstScreen(true)
  expect(screen.remove).toHaveBeenCalled()
})

test('a browser without `moveBefore` has a message box too', () => {
  const field = {}
  stubScreen(field)
  const place = { append: vi.fn() }
  expect(takeFirstField(place as unknown as Element)).toBe(field)
  expect(place.append).toHaveBeenCalledWith(field)
})
