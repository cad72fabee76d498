/** What a test may change at any time. */
export interface ProviderSwitches {
  /** So many status requests find a job unfinished. */
  rounds: number
  /** HTTP statuses for the next requests that submit something; 200 answers as usual, 401 repeats the key. */
  submits: number[]
  /** The same for the next status requests. */
  looks: number[]
  /** What was submitted is answered only after this, though it has been taken. */
  hold?: Promise<unknown>
  /** Pictures that are missing from each answer. */
  fewer: number
  /** Given in place of what would be made. */
  picture?: Buffer
  clip?: Buffer
  sound?: Buffer
  /** Google tells where a sound lies instead of sending it. */
  soundByAddress: boolean
  /** Every request to another origin is redirected to this one. */
  redirect?: string
}

export const usualSwitches = (): ProviderSwitches => ({
  rounds: 2,
  submits: [],
  looks: [],
  fewer: 0,
  soundByAddress: false,
})
