/*
 * Checks that a key splits at its first colon, so an id with a colon survives whole.
 */
import { expect, test } from 'vitest'
import { idOfKey, isKeyOf, sessionKeyOf } from './session-key'

test('a key gives back its kind and its whole id', () => {
  const key = sessionKeyOf('room', 'zun:1')
  expect([key, idOfKey(key)]).toEqual(['room:zun:1', 'zun:1'])
  expect([isKeyOf('room', key), isKeyOf('zun', key), isKeyOf('room', 'rooms:1')]).toEqual([
    true,
    false,
    false,
  ])
})
