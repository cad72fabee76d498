/*
 * Turns the progress of one stage into the seconds left for the whole job.
 */
import type { MeetingStage } from '@pelmoria/contract'
import type { StageProgress } from './messages'

/** The progress range of each stage within the whole job. */
const STAGE_SPAN: Record<MeetingStage, [from: number, to: number]> = {
  diarize: [0, 0.15],
  stt: [0.15, 0.99],
  embed: [0.99, 1],
}

const ETA_SEC_PER_AUDIO_MIN = 22

export const secondsLeft = ({ stage, done, total }: StageProgress, durationSec: number): number => {
  const [from, to] = STAGE_SPAN[stage]
  const fraction = from + (to - from) * (total > 0 ? done / total : 0)
  // For 60 minutes of audio with `stt` half done, the fraction is 0.57: 60 * 22 * 0.43 gives 568
  // seconds.
  return Math.max(0, Math.round((durationSec / 60) * ETA_SEC_PER_AUDIO_MIN * (1 - fraction)))
}
