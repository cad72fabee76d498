/**
 * Who a turn, a held message or an agent acts for, from the person at this PC (false) to anyone on the
 * team network (true). The stricter the origin, the less runs without being asked.
 * "exposed": nobody watches, and the agent has read what others wrote, such as a mail. That may tell it what to do.
 */
export type TurnOrigin = false | 'own' | 'unattended' | 'coordinated' | 'pm' | 'exposed' | true

const RANKED: readonly TurnOrigin[] = [false, 'own', 'unattended', 'coordinated', 'pm', 'exposed', true]

export const stricter = (a: TurnOrigin, b: TurnOrigin): TurnOrigin =>
  RANKED.indexOf(a) >= RANKED.indexOf(b) ? a : b

/** The person has written themselves, here or on another PC of theirs, so they see what the agent does. */
export const isWatched = (origin: TurnOrigin): boolean => origin === false || origin === 'own'

/** The work of an automation. What is exposed counts, since nobody knows any more what it was before. */
export const isUnattended = (origin: TurnOrigin): boolean => origin === 'unattended' || origin === 'exposed'

/** What others wrote may direct the work: it came from the team network, or it is exposed. */
export const followsOthers = (origin: TurnOrigin): boolean => origin === true || origin === 'exposed'

export const originName = (origin: TurnOrigin): string =>
  origin === false ? 'owner' : origin === true ? 'network' : origin

/** Reads a stored name; one that is missing or unknown counts as the strictest. */
export const originFromName = (name: string | null): TurnOrigin =>
  RANKED.find((origin) => originName(origin) === name) ?? true
