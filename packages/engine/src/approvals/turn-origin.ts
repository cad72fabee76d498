/**
 * Who a turn, a held message or an agent acts for, from the person at this PC (false) to anyone on the
 * team network (true). The stricter the origin, the less runs without being asked.
 */
export type TurnOrigin = false | 'own' | 'unattended' | 'coordinated' | 'pm' | true

const RANKED: readonly TurnOrigin[] = [false, 'own', 'unattended', 'coordinated', 'pm', true]

export const stricter = (a: TurnOrigin, b: TurnOrigin): TurnOrigin =>
  RANKED.indexOf(a) >= RANKED.indexOf(b) ? a : b

/** The person has written themselves, here or on another PC of theirs, so they see what the agent does. */
export const isWatched = (origin: TurnOrigin): boolean => origin === false || origin === 'own'

export const originName = (origin: TurnOrigin): string =>
  origin === false ? 'owner' : origin === true ? 'network' : origin

/** Reads a stored name; one that is missing or unknown counts as the strictest. */
export const originFromName = (name: string | null): TurnOrigin =>
  RANKED.find((origin) => originName(origin) === name) ?? true
