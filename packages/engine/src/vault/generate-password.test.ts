/*
 * Draws 500 passwords of the default length, because a single one could meet the rule or start
 * with a letter by chance.
 */
import { expect, test } from 'vitest'
import { generatePassword } from './generate-password'

test('a password has every class, in no fixed place, and no characters that look alike', () => {
  const passwords = Array.from({ length: 500 }, () => generatePassword())
  const rule = /^(?=.*[A-Z])(?=.*[a-z])(?=.*\d)(?=.*[!@#$%*_=+?-])[^IOl01]{20}$/
  expect(passwords.filter((password) => !rule.test(password))).toEqual([])
  expect(passwords.some((password) => /^\d/.test(password))).toBe(true)
})
