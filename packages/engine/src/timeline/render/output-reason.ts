import { tailOf } from '../../image'

/** Lines that the option "-progress" prints between ffmpeg's messages. */
const PROGRESS =
  /^(frame|fps|stream_\w+|bitrate|total_size|out_time(_us|_ms)?|dup_frames|drop_frames|speed|progress)=/

/** The last messages of ffmpeg, which explain a failure. */
export const reasonIn = (output: string): string =>
  tailOf(
    output
      .split(/\r?\n/)
      .filter((line) => !PROGRESS.test(line))
      .join('\n'),
  )
