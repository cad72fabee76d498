/*
 * Checks the rules for vault items, login sites and suggested names. Most cases start from the
 * valid `LOGIN` and replace some of its properties, so the expected problems come from that change
 * alone. Expected messages are taken from `VAULT_COPY`, so rewording a text does not break a test.
 */
import { expect, test } from 'vitest'
import { loginOrigin, suggestName } from './login-origin'
import { fieldNameProblem, type SecretInput, secretInputProblems, secretNameProblem } from './secret-input'
import { VAULT_COPY } from './texts'

const texts = (...names: string[]) => names.map((name) => ({ name, type: 'text' as const, value: 'v' }))
const LOGIN: SecretInput = {
  name: 'shop',
  kind: 'login',
  origins: ['https://shop.example'],
  fields: texts('username', 'password'),
}

test('names of items and fields', () => {
  // The problem functions return null for a good name, so this filter keeps the bad ones.
  expect(['a', 'a'.repeat(40), '0-a'].filter(secretNameProblem)).toEqual([])
  expect(['', '-a', 'A', 'a_b', 'a\n', 'a'.repeat(41)].filter((name) => !secretNameProblem(name))).toEqual([])
  expect(['A', 'PATH_X', 'MY_PATH', 'A'.repeat(64)].filter(fieldNameProblem)).toEqual([])
  for (const name of ['a', '1A', 'A'.repeat(65)]) expect(fieldNameProblem(name)).toBe(VAULT_COPY.field)
  // `PATH` is reserved only as a whole name, which is why `PATH_X` passes above, while `LD_` or
  // `PYTHON` blocks whatever begins with it.
  for (const name of ['PATH', 'HOME', 'ENV', 'LD_X', 'DYLD_X', 'PYTHONPATH', 'GIT_SSH']) {
    expect(fieldNameProblem(name)).toBe(VAULT_COPY.reserved(name))
  }
})

// The lists are compared in order. In the last row `a` has the wrong form, the second `A` is a
// duplicate, and the third field has no value.
test.each<[Partial<SecretInput>, string[]]>([
  [{ note: '' }, []],
  [{ fields: [...LOGIN.fields, { name: 'totp', type: 'text', value: 'A'.repeat(16) }] }, []],
  [{ name: 'A', note: 'a\tb', origins: [] }, [VAULT_COPY.name, VAULT_COPY.note, VAULT_COPY.noOrigin]],
  [{ fields: texts('username', 'password', 'pin') }, [VAULT_COPY.loginFields]],
  [{ fields: texts('username', 'username') }, [VAULT_COPY.loginFields]],
  [
    { fields: [...texts('username'), { name: 'password', type: 'file', value: 'f' }] },
    [VAULT_COPY.loginFields],
  ],
  [{ fields: texts('username', 'password', 'totp') }, [VAULT_COPY.totp]],
  [{ origins: ['x', 'https://a.example', 'y'] }, [VAULT_COPY.origin('x'), VAULT_COPY.origin('y')]],
  [{ kind: 'token', fields: [] }, [VAULT_COPY.noFields]],
  [
    { kind: 'token', fields: [...texts('a', 'A'), { name: 'A', type: 'text' }] },
    [VAULT_COPY.field, VAULT_COPY.duplicateField('A'), VAULT_COPY.empty],
  ],
])('the problems of a new item with %j', (change, problems) => {
  expect(secretInputProblems({ ...LOGIN, ...change }, true)).toEqual(problems)
})

test('an edit may leave values out', () => {
  const fields = LOGIN.fields.map(({ name, type }) => ({ name, type }))
  expect(secretInputProblems({ ...LOGIN, fields }, false)).toEqual([])
})

// An empty `?` or `#` leaves no trace in the parsed parts of a URL, so those rows depend on the
// check of the raw text. The default port 443 is dropped, but 8443 stays.
test.each([
  [' https://Shop.Example:443/ ', 'https://shop.example'],
  ['https://한글.kr:8443', 'https://xn--bj0bj06e.kr:8443'],
  ['https://a.example/login', null],
  ['https://a.example?', null],
  ['https://a.example#', null],
  ['https://me@a.example', null],
  ['https://a.example.', null],
  ['http://a.example', null],
  ['a.example', null],
])('the origin of %j is %j', (text, origin) => {
  expect(loginOrigin(text)).toBe(origin)
})

// The host is cut to 36 characters, which leaves room for a counter within the limit of 40.
// `[::1]` becomes `-1-` and then `1` once the outer hyphens are gone.
test('a suggested name is short, free and valid', () => {
  const base = 'a'.repeat(35)
  expect(suggestName(`https://${base}.test`, new Set([base, `${base}-2`]))).toBe(`${base}-3`)
  expect(suggestName('https://[::1]:8443', new Set())).toBe('1')
  expect(suggestName('nothing', new Set())).toBe('login')
})
