import { tailOf } from '../../image'

/** The reports of "-progress", which come between the messages. */
const PROGRESS =
  /^(frame|fps|stream_\w+|bitrate|total_size|out_time(_us|_ms)?|dup_frames|drop_frames|speed|progress)=/

/** What ffmpeg said last about a failure. */
export const reasonIn = (output: string): string =>
  tailOf(
    output
      .split(/\r?\n/)
      .filter((line) => !PROGRESS.test(line))
      .join('\n'),
  )
