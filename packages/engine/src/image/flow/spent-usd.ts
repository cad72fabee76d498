/**
 * Money that was spent, as it is booked. What a video job costs is booked for the run and node that submitted it, whoever
 * fetches the clip: should a kill come between the booking and its mark in the job's file, the second booking is the same.
 */
export interface SpentUsd {
  runId: string
  nodeId: string
  usd: number
}
