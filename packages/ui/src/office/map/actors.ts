// How a character moves: it sits while it works, and takes a walk now and then while idle.
import type { SeatState } from '@pelmoria/contract'
import type { Point } from './layout'

export interface ActorSeat {
  id: string
  room: string
  home: Point
  state: SeatState
}

/** Points that characters walk to, by room. */
export type Spots = ReadonlyMap<string, readonly Point[]>

export interface Actor extends Omit<ActorSeat, 'state'> {
  /** The position of the character's feet. */
  at: Point
  mode: 'sit' | 'out' | 'linger' | 'home' | 'enter'
  target: Point
  /** The time at which the character stops sitting or lingering. */
  until: number
  facing: 'right' | 'left'
}

interface StepOptions {
  now: number
  /** Milliseconds since the last step. */
  dt: number
  state: SeatState
  spots: readonly Point[]
  /** How many other characters of the room are away from their seats. */
  othersAway: number
  rng: () => number
}

const DOOR: Point = { x: 24, y: 128 }
const MAX_AWAY = 2
const GO_OUT_CHANCE = 0.45
/** Walking speeds in pixels per second. */
const STROLL = 42
const HURRY = 90

const randomBetween = (least: number, most: number, rng: () => number) => least + rng() * (most - least)
const directionTo = (from: Point, to: Point) => (to.x >= from.x ? 'right' : 'left')
const isAway = ({ mode }: Actor) => mode === 'out' || mode === 'linger'

export const sitting = ({ id, room, home }: ActorSeat, now: number, rng: () => number): Actor => ({
  id,
  room,
  home,
  at: home,
  mode: 'sit',
  target: home,
  until: now + randomBetween(3000, 15_000, rng),
  facing: 'right',
})

export const entering = ({ id, room, home }: ActorSeat): Actor => ({
  id,
  room,
  home,
  at: DOOR,
  mode: 'enter',
  target: home,
  until: 0,
  facing: directionTo(DOOR, home),
})

/** Moves the actor's seat. Returns the same record when the seat has not moved. */
export const reseated = (actor: Actor, { room, home }: ActorSeat): Actor => {
  if (room === actor.room && home.x === actor.home.x && home.y === actor.home.y) return actor
  const at = actor.mode === 'sit' ? home : actor.at
  return { ...actor, room, home, at, target: isAway(actor) ? actor.target : home }
}

/** The time until which `step` changes nothing. */
export const restsUntil = (actor: Actor, state: SeatState): number => {
  if (actor.mode === 'sit') return state === 'idle' ? actor.until : Number.POSITIVE_INFINITY
  return actor.mode === 'linger' && state === 'idle' ? actor.until : 0
}

/** The actor one frame later. Returns the same record when nothing changes. */
export const step = (actor: Actor, options: StepOptions): Actor => {
  const { now, state, spots, othersAway, rng } = options
  if (state !== 'idle' && isAway(actor)) return { ...actor, mode: 'home', target: actor.home }
  switch (actor.mode) {
    case 'sit': {
      if (state !== 'idle' || now < actor.until) return actor
      if (spots.length === 0 || othersAway >= MAX_AWAY || rng() > GO_OUT_CHANCE) {
        return { ...actor, until: now + randomBetween(6000, 18_000, rng) }
      }
      const target = spots[Math.floor(rng() * spots.length)] as Point
      return { ...actor, mode: 'out', target, facing: directionTo(actor.at, target) }
    }
    case 'linger':
      if (now < actor.until) return actor
      return { ...actor, mode: 'home', target: actor.home, facing: directionTo(actor.at, actor.home) }
    default:
      return walk(actor, options)
  }
}

const walk = (actor: Actor, { now, dt, rng }: StepOptions): Actor => {
  const { at, target, mode } = actor
  const move = ((mode === 'out' ? STROLL : HURRY) * dt) / 1000
  const [dx, dy] = [target.x - at.x, target.y - at.y]
  const distance = Math.hypot(dx, dy)
  if (distance <= move || distance < 0.5) {
    return mode === 'out'
      ? { ...actor, at: target, mode: 'linger', until: now + randomBetween(2500, 6000, rng) }
      : { ...actor, at: target, mode: 'sit', until: now + randomBetween(8000, 20_000, rng), facing: 'right' }
  }
  return {
    ...actor,
    at: { x: at.x + (dx / distance) * move, y: at.y + (dy / distance) * move },
    facing: Math.abs(dx) > 0.5 ? directionTo(at, target) : actor.facing,
  }
}

export const poseOf = ({ mode }: Actor) => (mode === 'sit' ? 'sit' : mode === 'linger' ? 'stand' : 'walk')

/** Places the character's box of 24 by 40 pixels so that its feet stand on the point. */
export const actorTransform = ({ x, y }: Point, facing: Actor['facing']): string =>
  `translate(${Math.round(x - 12)}px, ${Math.round(y - 40)}px)${facing === 'left' ? ' scaleX(-1)' : ''}`
