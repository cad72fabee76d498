// How much memory the page needs to decode and send a recording of two hours. Needs ffmpeg and python3.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { openMeetingApplication } from '../test/support/meeting-application'

const LIMIT_MS = 900_000
/** Samples in one MP3 frame. */
const MP3_FRAME = 1152

const opened = await openMeetingApplication()
const { folder, page, bar, importFile, meetings } = opened

/** Encodes one minute and repeats it, which is much faster than encoding two hours. */
const twoHoursOfStereo = () => {
  const [minute, whole] = [path.join(folder, 'minute.mp3'), path.join(folder, 'two hours.mp3')]
  const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args])
  ffmpeg('-f', 'lavfi', '-i', 'sine=400:r=48000:d=60', '-ac', '2', '-b:a', '128k', minute)
  ffmpeg(
    '-stream_loop',
    '-1',
    '-i',
    minute,
    '-c',
    'copy',
    '-frames:a',
    String((7200 * 48_000) / MP3_FRAME),
    whole,
  )
  return whole
}

/** Peak memory of the largest renderer process. */
const peakMegabytes = async () => {
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {}
  const peaks = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'latin1'))?.[1]))
  return Math.round(Math.max(...peaks) / 1024)
}

export default {
  'the page while it imports two hours of stereo MP3': {
    aim: 1000,
    unit: 'MB',
    limitMs: LIMIT_MS,
    run: async () => {
      await importFile(twoHoursOfStereo())
      await bar.getByText('회의록 만드는 중').or(page.getByRole('alert')).waitFor({ timeout: LIMIT_MS })
      const [meeting] = await meetings()
      if (!meeting || meeting.durationSec < 7199)
        throw new Error(`Not imported whole: ${await page.getByRole('alert').allInnerTexts()}`)
      return peakMegabytes()
    },
  },
}

export const close = opened.close
