/*
 * Checks the lookup between file names and media types in both directions.
 */
import { expect, test } from 'vitest'
import { extensionOf, typeOfName, UNKNOWN_TYPE } from './file-types'

// "constructor" must not reach an inherited property, and a trailing space defeats the pattern's
// end anchor.
test.each([
  ['clip.MOV', 'video/quicktime'],
  ['a.b.jpeg', 'image/jpeg'],
  ['a.jpg', 'image/jpeg'],
  ['png', UNKNOWN_TYPE],
  ['a.png ', UNKNOWN_TYPE],
  ['a.constructor', UNKNOWN_TYPE],
])('the name %j means %s', (name, type) => {
  expect(typeOfName(name)).toBe(type)
})

// "jpg" wins over "jpeg" because it is listed first.
test('a type gives its usual extension', () => {
  const types = ['image/jpeg', 'audio/mp4', 'constructor']
  expect(types.map(extensionOf)).toEqual(['jpg', 'm4a', undefined])
})
