import type { Approval, EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { applyAssistantEvent, RESTING } from './assistant-state'

const phase = (sessionKey: string): EngineEvent => ({
  type: 'phase',
  sessionKey,
  phase: 'running',
  held: 0,
  background: 1,
})
const approval = (type: 'approval.requested' | 'approval.decided', id: string, sessionKey = 'zun:1') =>
  ({ type, approval: { id, sessionKey } as Approval }) satisfies EngineEvent

test('the assistant works and asks as its events tell', () => {
  const state = [
    phase('zun:1'),
    approval('approval.requested', 'a'),
    approval('approval.requested', 'a'),
    approval('approval.requested', 'b'),
    approval('approval.decided', 'b'),
  ].reduce(applyAssistantEvent, RESTING)
  expect(state).toEqual({ phase: 'running', background: 1, asking: ['a'] })
})

test('other conversations and started-over histories leave it as it is', () => {
  for (const key of ['s1', 'zun-old:1']) {
    expect(applyAssistantEvent(RESTING, phase(key))).toBe(RESTING)
    expect(applyAssistantEvent(RESTING, approval('approval.requested', 'a', key))).toBe(RESTING)
  }
})
