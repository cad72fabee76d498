/** An encrypted record that arrives in several parts. */
interface Box {
  nonce: string | null
  /** The total number of parts; null for a result that has not been sent yet. */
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

/** The jobs between the PCs of all accounts, oldest first. Tests may change the other fields. */
export const createPcJobs = () => ({
  rows: [] as PcJob[],
  /** Names of PCs that are treated as switched off. */
  off: [] as string[],
  /** Damages each part that a PC reads of a request ("req") or a result ("res"), by changing its first letter. */
  damaged: null as 'req' | 'res' | null,
})
