const MINUTE = 60_000

/** Settings that tests can change at the start or at any later time. */
export const defaultSettings = () => ({
  /** The account that a browser signs in to, unless the URL has a `login_hint`. */
  signsIn: 'me@example.com',
  /** Whether the sign-in uses the web app's authorize page, which can forward it to the application. */
  handOff: false,
  accessTokenLifeMs: 60 * MINUTE,
  relayTokenLifeMs: 10 * MINUTE,
  inviteLifeMs: 10 * MINUTE,
  pairingLifeMs: 5 * MINUTE,
  /** The maximum number of open pairing requests for one PC. Another one fails with "rate_limited". */
  maxOpenPairings: 5,
  /** By how much the clock of the cloud and its relay is ahead of the PCs in this process. */
  clockShiftMs: 0,
  /** The relay server that an assignment names instead of the relay's own origin. */
  cellUrl: null as string | null,
  pingEveryMs: 20_000,
  /** Whether the configuration includes the document store. Without it, rooms use only the room functions. */
  liveRooms: false,
  directText: true,
  roomFiles: true,
  /**
   * Takes effect only at the start. Room files then use https, as pages require, and `env` makes the application trust
   * the certificate.
   */
  secureStorage: false,
  /** By how much the rooms' clock is ahead of the PCs in this process. */
  roomClockShiftMs: 0,
  /** Display names by address. The default is the part before the "@". */
  names: {} as Record<string, string>,
  /** The GitHub organisations of each person, by email address. */
  githubOrgs: {} as Record<string, string[]>,
  /** Whether the relay records its messages. Disabled for the demo and for benchmarks. */
  record: true,
})

export type CloudSettings = ReturnType<typeof defaultSettings>
