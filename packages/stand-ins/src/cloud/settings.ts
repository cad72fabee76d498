const MINUTE = 60_000

/** What a test may change, at the start or at any later time. */
export const defaultSettings = () => ({
  /** The account that a browser signs in to, unless the address has a `login_hint`. */
  signsIn: 'me@example.com',
  /** Whether the sign-in goes by the authorize page that the web app may be handed. */
  handOff: false,
  accessTokenLifeMs: 60 * MINUTE,
  relayTokenLifeMs: 10 * MINUTE,
  inviteLifeMs: 10 * MINUTE,
  pairingLifeMs: 5 * MINUTE,
  /** Open pairing requests for one PC; one more is "rate_limited". */
  maxOpenPairings: 5,
  /** How far the clock of the cloud and its relay is ahead of the PCs that share this process. */
  clockShiftMs: 0,
  /** The cell that an assignment names in place of the relay's own origin. */
  cellUrl: null as string | null,
  pingEveryMs: 20_000,
  /** Whether the configuration names the document store. Without it rooms work through the room functions alone. */
  liveRooms: false,
  directText: true,
  roomFiles: true,
  /** Read at the start only: room files go over https, as pages need it. `env` then has the application trust it. */
  secureStorage: false,
  /** How far the clock of the rooms is ahead. */
  roomClockShiftMs: 0,
  /** Display names by address; otherwise what stands before its at sign. */
  names: {} as Record<string, string>,
  /** By address: the organisations that the GitHub link finds. */
  githubOrgs: {} as Record<string, string[]>,
  /** Whether the relay keeps what it saw. Off for the demo and for benchmarks. */
  record: true,
})

export type CloudSettings = ReturnType<typeof defaultSettings>
