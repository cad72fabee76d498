/*
 * Checks by key code which shortcuts count as the browser's own or as a reload, and how the
 * modifiers change that.
 */
import { expect, test } from 'vitest'
import { isBrowserKey, isReloadKey } from './browser-keys'

const press = (keyCode: number, held = {}) => ({
  keyCode,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  ...held,
})
/**
 * For capital letters the character code equals the `keyCode`, so "N" gives 78.
 */
const keyCodesOf = (text: string) => [...text].map((letter) => letter.charCodeAt(0))

test('the browser’s own window keys are taken from it, and the editing keys are not', () => {
  expect(keyCodesOf('NTWPJ').every((key) => isBrowserKey(press(key, { ctrlKey: true })))).toBe(true)
  expect(isBrowserKey(press(78, { metaKey: true }))).toBe(true)
  expect(keyCodesOf('CVZARU').some((key) => isBrowserKey(press(key, { ctrlKey: true })))).toBe(false)
  expect(isBrowserKey(press(78)) || isBrowserKey(press(78, { ctrlKey: true, altKey: true }))).toBe(false)
  // Control stops counting once the platform starts with "Mac"; without a `view`, as above, it
  // counts.
  const onMac = { ctrlKey: true, view: { navigator: { platform: 'MacIntel' } } }
  expect(
    keyCodesOf('NTWPJR').some((key) => isBrowserKey(press(key, onMac)) || isReloadKey(press(key, onMac))),
  ).toBe(false)
  // F5 (116) reloads by itself, while R (82) needs a held modifier.
  expect([press(116), press(82, { ctrlKey: true }), press(82)].map(isReloadKey)).toEqual([true, true, false])
})
