import { expect, test } from 'vitest'
import { decideSwitch, type LimitEvent, SESSION_WINDOW_MS, type SwitchDecision } from './switch-policy'

const NOW = 1000
const LATER = NOW + 500
const WINDOW = NOW + SESSION_WINDOW_MS
const limit = (resetsAt: number | null = null): LimitEvent => ({
  kind: 'result',
  error: 'rate_limit',
  resetsAt,
})

test.each<{
  name: string
  error?: LimitEvent
  current?: string | null
  auto?: boolean
  switchCount?: number
  free?: string
  reset?: { id: string; at: number }
  decision: SwitchDecision
}>([
  { name: 'another login is free', free: 'b', decision: { action: 'switch', to: 'b' } },
  {
    name: 'the child was refused and ended',
    error: { kind: 'rate-limit', status: 'rejected', resetsAt: null },
    free: 'b',
    decision: { action: 'switch', to: 'b' },
  },
  {
    name: 'the person changes logins themselves',
    auto: false,
    free: 'b',
    error: limit(LATER),
    decision: { action: 'wait', until: LATER, to: 'a' },
  },
  { name: 'too many changes', switchCount: 3, free: 'b', decision: { action: 'none' } },
  {
    name: 'all are limited',
    reset: { id: 'b', at: LATER },
    decision: { action: 'wait', until: LATER, to: 'b' },
  },
  {
    name: 'the limit that ends first is over',
    reset: { id: 'a', at: NOW - 1 },
    decision: { action: 'wait', until: NOW, to: 'a' },
  },
  {
    name: 'no other login, and a time that has passed',
    current: null,
    error: limit(NOW - 1),
    decision: { action: 'wait', until: WINDOW, to: null },
  },
  {
    name: 'the own login comes free before the others',
    current: null,
    error: limit(LATER),
    reset: { id: 'a', at: LATER + 1 },
    decision: { action: 'wait', until: LATER, to: null },
  },
  {
    name: 'another login comes free before the own one',
    current: null,
    reset: { id: 'a', at: LATER },
    decision: { action: 'wait', until: LATER, to: 'a' },
  },
  {
    name: 'a refused login',
    error: { kind: 'result', error: 'oauth_org_not_allowed', resetsAt: null },
    free: 'b',
    decision: { action: 'needs-check' },
  },
  {
    name: 'any other failure',
    error: { kind: 'result', error: 'other', resetsAt: null },
    free: 'b',
    decision: { action: 'none' },
  },
])('$name', ({ error = limit(), current = 'a', auto = true, switchCount = 0, free, reset, decision }) => {
  const store = { nextAvailable: () => free ?? null, earliestReset: () => reset ?? null }
  expect(decideSwitch({ error, current, auto, switchCount, store, now: NOW })).toEqual(decision)
})
