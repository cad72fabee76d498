export const PERSON = false
export const NETWORK = true

/**
 * Whom a turn, a queued message or an agent acts for. From the least to the most strict: the person at this PC
 * (`PERSON`), the person at another PC of theirs ("own"), an automation ("unattended"), a coordinator, a project
 * manager, "exposed", and anyone on the team network (`NETWORK`). The stricter the origin, the less runs without
 * asking. "exposed": nobody watches the agent, and it has read text written by others, such as a mail. That text may
 * tell it what to do.
 */
export type TurnOrigin =
  typeof PERSON | 'own' | 'unattended' | 'coordinated' | 'pm' | 'exposed' | typeof NETWORK

const RANKED: readonly TurnOrigin[] = [PERSON, 'own', 'unattended', 'coordinated', 'pm', 'exposed', NETWORK]

export const stricter = (a: TurnOrigin, b: TurnOrigin): TurnOrigin =>
  RANKED.indexOf(a) >= RANKED.indexOf(b) ? a : b

/** Whether the person sees what the agent does, because they wrote the message, here or on another PC of theirs. */
export const isWatched = (origin: TurnOrigin): boolean => origin === PERSON || origin === 'own'

/** Whether the work may come from an automation, whose origin may have become "exposed" since. */
export const isUnattended = (origin: TurnOrigin): boolean => origin === 'unattended' || origin === 'exposed'

/** Whether text written by others may direct the work: it came from the team network, or the agent is exposed. */
export const followsOthers = (origin: TurnOrigin): boolean => origin === NETWORK || origin === 'exposed'

export const originName = (origin: TurnOrigin): string =>
  origin === PERSON ? 'owner' : origin === NETWORK ? 'network' : origin

/** Reads a stored origin. A missing or unknown name gives the strictest one. */
export const originFromName = (name: string | null): TurnOrigin =>
  RANKED.find((origin) => originName(origin) === name) ?? NETWORK
