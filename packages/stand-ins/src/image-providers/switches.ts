/** Settings that tests can change at any time. */
export interface ProviderSwitches {
  /** The number of status requests that find a job unfinished. */
  rounds: number
  /** HTTP statuses for the next submitting requests. 200 replies as usual, 401 includes the key in the error. */
  submitStatuses: number[]
  /** HTTP statuses for the next status requests. */
  pollStatuses: number[]
  /** Whether the connection breaks in the middle of the next answers to submitted requests. Only the server does that. */
  cutAnswers: boolean[]
  /** Delays the reply to a submitted request until this resolves. The request itself is accepted. */
  hold?: Promise<unknown>
  /** The number of pictures missing from each reply. */
  missingPictures: number
  /** Returned instead of generated media. */
  picture?: Buffer
  clip?: Buffer
  sound?: Buffer
  /** Whether Google returns the URL of a sound instead of its data. */
  soundAsUrl: boolean
  /** Redirects every request for another origin to this one. */
  redirect?: string
}

export const defaultSwitches = (): ProviderSwitches => ({
  rounds: 2,
  submitStatuses: [],
  pollStatuses: [],
  cutAnswers: [],
  missingPictures: 0,
  soundAsUrl: false,
})
