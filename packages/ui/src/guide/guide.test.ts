import { afterEach, expect, test, vi } from 'vitest'
import { GUIDE_TEXT } from './languages/guide-text'
import { fillGuide, guideText } from './texts'
import { placeBubble } from './tour/place-bubble'

test.each([
  ['below it', { left: 400, top: 40, width: 100, height: 40 }, [], { left: 300, top: 94, origin: 'top' }],
  [
    'above it',
    { left: 400, top: 700, width: 100, height: 40 },
    [],
    { left: 300, top: 496, origin: 'bottom' },
  ],
  ['inside the window', { left: 0, top: 40, width: 20, height: 40 }, [], { left: 12, top: 94 }],
  [
    'clear of a card',
    { left: 400, top: 300, width: 100, height: 100 },
    [{ left: 0, top: 420, width: 1000, height: 100 }],
    { top: 96 },
  ],
  ['nowhere', { left: 0, top: 0, width: 1000, height: 780 }, [], null],
])('the bubble stands %s', (_place, box, avoid, expected) => {
  const place = placeBubble(box, avoid, 1000, 800)
  if (expected) expect(place).toMatchObject(expected)
  else expect(place).toBeNull()
})

test('on a phone the bubble is as wide as the window', () => {
  const place = placeBubble({ left: 0, top: 40, width: 20, height: 40 }, [], 767, 800)
  expect(place).toMatchObject({ left: 12, width: 743, transformOrigin: '50% top' })
})

test.each(['ko', 'en', 'ja', 'zh-Hans', 'es'] as const)(
  'the count of steps has its values in %s',
  (language) => {
    expect(fillGuide(GUIDE_TEXT[language].tour.count, { n: 2, m: 6 })).toBe('2/6')
  },
)

test('a placeholder without a value stays', () => {
  expect(fillGuide(guideText().tour.count, { n: 2 })).toBe('2/{m}')
})

const withStorage = async (stored: Record<string, string>) => {
  const items = new Map(Object.entries(stored))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  })
  vi.resetModules()
  return { items, state: await import('./guide-state'), log: await import('./guide-log') }
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.resetModules()
})

test.each([
  ['nothing', undefined, { off: false, seen: [] }],
  ['a broken text', '{', { off: false, seen: [] }],
  ['a list', '[1]', { off: false, seen: [] }],
  ['odd fields', '{"off":"true","seen":["a",1,"b"]}', { off: false, seen: ['a', 'b'] }],
  ['a state', '{"off":true,"seen":["start"]}', { off: true, seen: ['start'] }],
])('reads %s', async (_name, text, expected) => {
  const { state } = await withStorage(text === undefined ? {} : { 'pelmoria.guide.v1': text })
  expect(state.guideState()).toEqual(expected)
})

test('switching off hides every guide and forgets nothing; starting over forgets all', async () => {
  const { state, items } = await withStorage({})
  state.markGuideSeen('start')
  state.setGuideOn(false)
  expect([state.shouldShowGuide('tour'), state.guideState().seen]).toEqual([false, ['start']])
  state.resetGuide()
  expect([state.shouldShowGuide('start'), state.guideResets()]).toEqual([true, 1])
  expect(items.get('pelmoria.guide.v1')).toBe('{"off":false,"seen":[]}')
})

test('the log keeps the newest 300 records', async () => {
  const { log } = await withStorage({ 'pelmoria.guide.events.v1': '{}' })
  for (let i = 0; i <= 300; i += 1) log.logGuide({ guide: 'feature', id: `${i}`, action: 'shown' })
  const events = log.guideEvents()
  expect([events.length, events[0]]).toEqual([
    300,
    { v: 1, at: expect.any(Number), guide: 'feature', id: '1', action: 'shown', surface: 'desktop-wide' },
  ])
})
