/*
 * Checks, with a fake engine that numbers its calls, that the wrapper asks early and hands out
 * that early answer a single time.
 */
import type { EngineClient } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { withEarlySetupStatus } from './early-setup-status'

test('the probes begin before a page asks, and their answer is given once', async () => {
  const calls: string[] = []
  // `push` returns the new length, so each answer carries its call's number.
  const call = async (method: string) => `${method} ${calls.push(method)}`
  const engine = withEarlySetupStatus({ call } as unknown as EngineClient)
  expect(calls).toEqual(['setup.status'])

  expect(await engine.call('project.list', {})).toBe('project.list 2')
  expect(await engine.call('setup.status', {})).toBe('setup.status 1')
  expect(await engine.call('setup.status', {})).toBe('setup.status 3')
})
