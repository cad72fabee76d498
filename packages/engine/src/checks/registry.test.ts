/*
 * Feeds hand-made modules to the registry and checks that a bad one costs only itself: it yields
 * one error line while its valid neighbours still load. The real built-in modules must load
 * without an error.
 */
import { expect, test } from 'vitest'
import { loadChecks, registryFrom } from './registry'

/**
 * The id matches the file b.ts, so each row below breaks just one rule.
 */
const valid = { id: 'b', title: '디스크', schedule: '0 9 * * *', prompt: '봐 줘' }

test.each([
  [undefined, 'default export가 없어요'],
  [{ ...valid, id: 'c' }, 'id(c)가 파일 이름과 달라요'],
  [{ ...valid, title: ' ' }, '제목이 없어요'],
  [{ ...valid, schedule: '' }, '일정()을 읽을 수 없어요'],
  [{ ...valid, run: () => {} }, 'prompt와 run 중 하나만 있어야 해요'],
  [{ ...valid, prompt: ' ' }, 'prompt와 run 중 하나만 있어야 해요'],
  [{ ...valid, app: 'mail' }, 'app must be one of image, video, tax, dispatch, cards, slides, meeting'],
])('a module that exports %o is left out: %s', (definition, reason) => {
  // z comes before a here, so the expected order also proves the sorting.
  const { checks, errors } = registryFrom({
    './built-in/z.ts': { default: { ...valid, id: 'z' } },
    './built-in/b.ts': { default: definition },
    './built-in/a.ts': { default: { ...valid, id: 'a', app: 'tax' } },
  })
  expect([checks.map(({ id }) => id), errors]).toEqual([['a', 'z'], [`b: ${reason}`]])
})

test('every built-in check is valid', () => expect(loadChecks().errors).toEqual([]))
