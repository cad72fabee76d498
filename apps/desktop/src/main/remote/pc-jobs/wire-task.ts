import { WIRE_JOBS, type WireJobName } from '@pelmoria/engine/pc-jobs'
import { type PcSeal, pcSeal } from '@pelmoria/relay/box'

export interface WireTask {
  name: WireJobName
  input: unknown
  /** This PC's secret key. */
  secretKey: Uint8Array
}

/** Packs, encrypts or decrypts one record. */
export const runWireTask = ({ name, input, secretKey }: WireTask): unknown => {
  const job: (seal: PcSeal, given: never) => unknown = WIRE_JOBS[name]
  return job(pcSeal(secretKey), input as never)
}
