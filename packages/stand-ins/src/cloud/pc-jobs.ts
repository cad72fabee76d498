/** A sealed record, whose parts arrive one by one. */
interface Box {
  nonce: string | null
  /** How many parts it will have. */
  count: number | null
  parts: string[]
}

export interface PcJob {
  id: string
  userId: string
  from: string
  to: string
  status: string
  req: Box
  res: Box
}

/** The jobs between the PCs of all accounts, the oldest first. A test may change what follows them. */
export const createPcJobs = () => ({
  rows: [] as PcJob[],
  /** Names of PCs that count as switched off. */
  off: [] as string[],
  /** The side whose parts are read with a wrong letter. */
  damaged: null as 'req' | 'res' | null,
})
