import { expect, test } from 'vitest'
import { callerOrigin, callOrigin } from './call-origin'
import type { TurnOrigin } from './turn-origin'

/** The person's own turn, while a sub-agent of an automation and one without a recorded origin are still running. */
const conversation = (turn: TurnOrigin = false) => ({
  turn: { network: turn, tag: null, at: 0, interrupted: false },
  lastNetwork: false as TurnOrigin,
  wokenFor: null as TurnOrigin | null,
  networkAgents: new Map<string, TurnOrigin>([
    ['automation', 'unattended'],
    ['ended', true],
  ]),
  liveNetworkAgents: new Set(['automation', 'unrecorded']),
  knownAgents: new Set(['automation', 'mine', 'ended', 'unrecorded']),
})

test.each([
  { agent: undefined, from: false },
  { agent: 'mine', from: false },
  { agent: 'automation', from: 'unattended' },
  { agent: 'ended', from: true },
  // An unknown agent may belong to any work under way, so it gets the strictest origin.
  { agent: 'never seen', from: true },
] as const)('a call of the agent $agent acts for $from', ({ agent, from }) => {
  expect(callOrigin(conversation(), agent)).toEqual({ from, network: from === true })
})

test('an agent is never trusted more than the turn in which it acts, or than the latest one between turns', () => {
  expect(callOrigin(conversation('pm'), 'automation').from).toBe('pm')
  const between = { ...conversation(), turn: null, lastNetwork: 'own' as const }
  expect(callOrigin(between, 'mine').from).toBe('own')
})

test('a job keeps its own origin between turns, and a message that waits for its end is trusted no more', () => {
  const job = { ...conversation(), lastNetwork: 'pm' as const, wokenFor: 'unattended' as const }
  expect(callOrigin({ ...job, turn: null }, 'mine').from).toBe('unattended')
  expect(callOrigin(job, 'mine').from).toBe('unattended')
  expect(callOrigin({ ...job, turn: null, wokenFor: false }, 'mine').from).toBe(false)
})

test('work in the background counts for what only the person may do', () => {
  expect(callerOrigin(conversation(), 'mine')).toBe(true)
})
