import type { SeatState } from '@pelmoria/contract'
import type { Sprite } from './sprite'

export const FRAMES = ['stand', 'walkA', 'walkB', 'sit', 'typeA', 'typeB', 'waveA', 'waveB'] as const
type Frame = (typeof FRAMES)[number]

interface Look {
  long: boolean
  hair: string
  skin: string
  shirt: string
  shade: string
  pants: string
}

const LIGHT: Record<SeatState, string> = {
  working: '#3b82f6',
  approval: '#f59e0b',
  idle: '#9ca3af',
  error: '#ef4444',
}

const HAIR = ['#2b2118', '#5b3a29', '#c98b4a', '#e7c46a', '#3b4a8f', '#c2577a', '#6d6d78', '#8a3b2f'] as const
const SKIN = ['#fde3cf', '#f6d2b5', '#eab896', '#c98f6b'] as const
const SHIRT = [
  ['#4f6ef7', '#3a55c9'],
  ['#f08a4b', '#cc6c31'],
  ['#3fae8c', '#2d8a6d'],
  ['#a46be0', '#8352ba'],
  ['#e45b75', '#bf4259'],
  ['#2f9fd6', '#227fae'],
  ['#d8a12d', '#b3821c'],
  ['#5c6b7a', '#46525e'],
] as const
const PANTS = ['#2f3542', '#3d4f6b', '#5a4636'] as const

/** The looks for a seed, always the same ones: hashes its UTF-16 units with 32-bit FNV-1a. */
export const lookOf = (seed: string): Look => {
  let hash = 2166136261
  for (let i = 0; i < seed.length; i++) hash = Math.imul(hash ^ seed.charCodeAt(i), 16777619)
  const from = <T>(list: readonly T[], shift: number) => list[(hash >>> shift) % list.length] as T
  const [shirt, shade] = from(SHIRT, 8)
  return {
    long: (hash & 1) === 1,
    hair: from(HAIR, 2),
    skin: from(SKIN, 5),
    shirt,
    shade,
    pants: from(PANTS, 11),
  }
}

/** An agent wears a status light on a stalk; one in error has worried eyes and a drop of sweat. */
const headOf = (agent: boolean, error: boolean, long: boolean): string[] => [
  agent ? '.....aa.....' : '............',
  agent ? '.....hh.....' : '............',
  '...hhhhhh...',
  '..hhhhhhhh..',
  '.hhhhhhhhhh.',
  error ? '.hhhsssshhhw' : '.hhhsssshhh.',
  '.hssssssssh.',
  error ? '.hssEssEssh.' : '.hsEEssEEsh.',
  error ? '.hsEssssEsh.' : '.hsEWssWEsh.',
  '.hKssssssKh.',
  long ? '.hsssmmsssh.' : '..sssmmsss..',
  long ? '.hhsssssshh.' : '...ssssss...',
]

const TORSO = ['..TTTTTTTT..', '.tTTTTTTTTt.', '.tTTTTTTTTt.']
const BODY = [...TORSO, '.sTTTTTTTTs.']
const WAVING = ['.tTTTTTTTT..', '.tTTTTTTTT..', '.sTTTTTTTT..']
const BADGE = '.tTTTWWTTTt.'

const LEGS = {
  stand: ['..PPPPPPPP..', '..PPP..PPP..', '..PPP..PPP..', '..BBB..BBB..'],
  walkA: ['..PPPPPPPP..', '..PPP...PP..', '.PPP....PP..', '.BBB....BB..'],
  walkB: ['..PPPPPPPP..', '..PP...PPP..', '..PP....PPP.', '..BB....BBB.'],
  sit: ['..PPPPPPPP..', '..PPPPPPPP..', '..BBB..BBB..', '............'],
}

/** `hand` lists the rows of the head that have a raised hand beside them. */
const PARTS: Record<Frame, { body: string[]; legs: string[]; hand?: number[] }> = {
  stand: { body: BODY, legs: LEGS.stand },
  walkA: { body: BODY, legs: LEGS.walkA },
  walkB: { body: BODY, legs: LEGS.walkB },
  sit: { body: BODY, legs: LEGS.sit },
  typeA: { body: [...TORSO, '.sTTTTTTTTt.'], legs: LEGS.sit },
  typeB: { body: [...TORSO, '.tTTTTTTTTs.'], legs: LEGS.sit },
  waveA: { body: ['..TTTTTTTTts', ...WAVING], legs: LEGS.stand, hand: [10, 11] },
  waveB: { body: ['..TTTTTTTTt.', ...WAVING], legs: LEGS.stand, hand: [9, 10] },
}

export const person = (frame: Frame, look: Look, state: SeatState, agent: boolean, tag?: string): Sprite => {
  const { body, legs, hand } = PARTS[frame]
  const head = headOf(agent, state === 'error', look.long)
  return {
    rows: [
      ...head.map((row, y) => (hand?.includes(y) ? `${row.slice(0, -1)}s` : row)),
      ...body.map((row, y) => (tag && y === 1 ? BADGE : row)),
      ...legs,
    ],
    palette: {
      a: LIGHT[state],
      h: look.hair,
      s: look.skin,
      E: '#1f2433',
      W: '#ffffff',
      K: '#f2a0a8',
      m: '#b4535a',
      T: look.shirt,
      t: look.shade,
      P: look.pants,
      B: '#2b2b33',
      w: '#7cc4f2',
    },
  }
}

/** An agent gets a status light on its head, and a person with a `tag` a badge on the shirt. */
export const personFrames = (look: Look, state: SeatState, agent: boolean, tag?: string) =>
  Object.fromEntries(FRAMES.map((frame) => [frame, person(frame, look, state, agent, tag)])) as Record<
    Frame,
    Sprite
  >
