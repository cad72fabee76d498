/*
 * Checks the raw cards and shots of a story and turns them into plans for nodes. Cards are read
 * first, because each shot looks its cards up by id and then holds the same card objects. The
 * first broken rule stops the reading through need.
 */
import { type Fields, fields, isRecord } from '@pelmoria/contract'
import { need } from '../graph-files/graph-fault'
import { numOr, str } from '../kinds/params'
import { SHOT_PARAMS } from '../kinds/story/story-kinds'

const MAX_REFS = 4
const MAX_SECONDS = 300
const ID = /^[\w-]{1,30}$/

export interface PlannedCard {
  id: string
  role: 'character' | 'location'
  /** Parameters of the card's node. */
  params: Fields
  refs: string[]
}

export interface PlannedShot {
  id: string
  /** Parameters of the shot's node. */
  params: Fields
  /** The location first, then the characters. */
  cards: PlannedCard[]
}

export const readCards = (raws: readonly unknown[]): PlannedCard[] => {
  const ids = new Set<string>()
  return raws.map((raw, i) => {
    const { id, role, name, description, refs = [] } = fields(raw)
    need(typeof id === 'string' && ID.test(id), `cards[${i}].id must match [A-Za-z0-9_-]{1,30}`)
    need(!ids.has(id), `card id "${id}" is used twice`)
    ids.add(id)
    need(
      role === 'character' || role === 'location',
      `cards[${i}].role must be character or location (the film's look is story.style)`,
    )
    need(
      Array.isArray(refs) && refs.length <= MAX_REFS && refs.every((ref) => str(ref).trim() !== ''),
      `cards[${i}].refs must be at most ${MAX_REFS} image paths in this conversation's folder`,
    )
    return { id, role, params: { role, name, description }, refs }
  })
}

export const readShots = (raws: readonly unknown[], cards: readonly PlannedCard[]): PlannedShot[] => {
  const ids = new Set<string>()
  const lastOfScene = new Map<unknown, number>()
  let seconds = 0
  const shots = raws.map((raw, i) => {
    need(isRecord(raw), `shots[${i}] must be an object`)
    // Defaults are filled from left to right, so the id can use a shot number that was itself
    // filled in. Two shots of scene 1 without numbers become 1-1 and 1-2.
    const { scene, shot = (lastOfScene.get(scene) ?? 0) + 1, id = `${scene}-${shot}` } = raw
    // Keeps the latest number of the scene, not the highest: after shots 5 and 2, the next one
    // without a number is 3.
    lastOfScene.set(scene, numOr(shot, 0))
    need(typeof id === 'string' && ID.test(id), `shots[${i}].id must match [A-Za-z0-9_-]{1,30}`)
    need(!ids.has(id), `shot id "${id}" is used twice (give shots an id, or distinct scene/shot numbers)`)
    ids.add(id)
    seconds += numOr(raw.duration, 0)
    const numbered: Fields = { ...raw, shot }
    // Fields that SHOT_PARAMS does not list are dropped here without a fault.
    const given = SHOT_PARAMS.filter((param) => numbered[param] !== undefined)
    const params = Object.fromEntries(given.map((param) => [param, numbered[param]]))
    return { id, params, cards: cardsOf(raw, i, cards) }
  })
  // The sum is complete only after the loop, so a fault in a single shot is reported before this
  // one. Exactly 300 s still passes.
  need(
    seconds <= MAX_SECONDS,
    `the shots last ${seconds} s; one story is at most ${MAX_SECONDS} s — split it into parts`,
  )
  return shots
}

const cardsOf = (
  { location, characters = [] }: Fields,
  i: number,
  cards: readonly PlannedCard[],
): PlannedCard[] => {
  need(Array.isArray(characters), `shots[${i}].characters must be an array of card ids`)
  const cardOrThrow = (id: unknown): PlannedCard => {
    const card = cards.find((known) => known.id === id)
    need(card, `shots[${i}] uses card "${id}", which is not in cards`)
    return card
  }
  // All ids are looked up before any role is checked, so an unknown card is reported before a card
  // of the wrong role.
  const places = location === undefined ? [] : [cardOrThrow(location)]
  const people = characters.map(cardOrThrow)
  for (const { id, role } of places) {
    need(role === 'location', `shots[${i}].location "${id}" is a ${role} card`)
  }
  for (const { id, role } of people) {
    need(role === 'character', `shots[${i}].characters: "${id}" is a ${role} card`)
  }
  // A character named twice is kept once. The Set can tell because both lookups return the same
  // object from cards.
  return [...places, ...new Set(people)]
}
