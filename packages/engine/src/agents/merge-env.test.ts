/*
 * Merges the same two environments for Linux and for Windows, where `Path` and `PATH` collide.
 */
import { expect, test } from 'vitest'
import { mergeEnv } from './merge-env'

test('later environments win, and secrets of the application stay out', () => {
  const sources = [
    { Path: 'a', HOME: 'h', PELMORIA_MCP_TOKEN: 's', pelmoria_API_keys: 's' },
    { PATH: 'b', HOME: undefined, PELMORIA_TOKENS_OFF: '1', OTHER_TOKEN: 't' },
  ]
  // `HOME` stays 'h', since an undefined value in a later source overrides nothing.
  const others = { HOME: 'h', PELMORIA_TOKENS_OFF: '1', OTHER_TOKEN: 't' }
  expect(mergeEnv('linux', ...sources)).toEqual({ ...others, Path: 'a', PATH: 'b' })
  expect(mergeEnv('win32', ...sources)).toEqual({ ...others, PATH: 'b' })
})
