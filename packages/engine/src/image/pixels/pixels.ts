import type { PixelJobName, PixelJobs } from './pixel-jobs'

type Input<Name extends PixelJobName> = PixelJobs[Name] extends (input: infer In) => unknown ? In : never
type Output<Name extends PixelJobName> = PixelJobs[Name] extends (input: never) => infer Out
  ? Awaited<Out>
  : never

/** Runs pixel jobs without blocking the engine. */
export interface Pixels {
  /** Rejects with the job's error, or with "cancelled" when the signal is aborted. */
  run<Name extends PixelJobName>(name: Name, input: Input<Name>, signal?: AbortSignal): Promise<Output<Name>>
  /** Ends the threads. */
  stop(): Promise<void>
}
