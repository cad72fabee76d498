// A timeline of 300 clips and 2,000 subtitles in a panel window of the built pages: dragging a clip, and its release.
import { setTimeout as pause } from 'node:timers/promises'
import { serializeTimeline, type Timeline } from '@pelmoria/contract'
import { openPanelPage } from '../test/support/panel-page'

/**
 * Clips and subtitles cover the same time: 300 clips at steps of 20 seconds and 2,000 subtitles at
 * steps of 3 seconds both make 6,000 seconds.
 */
const CLIPS = 300
const SUBTITLES = 2000
const CLIP_SECONDS = 20

/**
 * The clips take these 40 media in turn, so that several clips share one: `c150` uses `m30`, as do
 * `c30` and `c70`.
 */
const names = Array.from({ length: 40 }, (_, n) => `m${n}`)
const timeline: Timeline = {
  version: 2,
  fps: 29.97,
  width: 1920,
  height: 1080,
  media: Object.fromEntries(names.map((name) => [name, { file: `${name}.mp4` }])),
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: Array.from({ length: CLIPS }, (_, n) => ({
        id: `c${n}`,
        media: `m${n % names.length}`,
        at: n * CLIP_SECONDS,
        in: 1,
        out: CLIP_SECONDS - 1,
      })),
    },
    { id: 'V2', kind: 'video', clips: [] },
    {
      id: 'S1',
      kind: 'text',
      subtitles: true,
      clips: Array.from({ length: SUBTITLES }, (_, n) => ({
        id: `s${n}`,
        text: `${n}번째 자막이에요`,
        at: n * 3,
        duration: 2.5,
      })),
    },
  ],
}

const sources = Object.fromEntries(
  names.map((name) => [name, { kind: 'video', seconds: 30, audio: true, file: `${name}.mp4` }]),
)
/**
 * 600 values match the 30 seconds at 20 per second that `timeline.peaks` reports below. The
 * formula gives 0, 37, 74 and so on, which varies from value to value but is the same in each run.
 */
const noise = Buffer.from(Array.from({ length: 600 }, (_, at) => (at * 37) % 256)).toString('base64')

const file = { name: 'film.json', text: serializeTimeline(timeline), updatedAt: 1 }
/**
 * The second argument is source code for the page. Saving replaces the file, raises `updatedAt`
 * and reports the change 150 ms later, so the work that follows a release is measured too.
 */
const page = await openPanelPage(
  'video',
  `{
    file: ${JSON.stringify(file)},
    'image.list': () => ({ dir: '', graphs: [], runs: [], results: [] }),
    'work.list': () => ({ dir: '', files: [answers.file] }),
    'work.save': ({ name, text }) => {
      answers.file = { name, text, updatedAt: answers.file.updatedAt + 1 }
      setTimeout(() => tell({ type: 'work.changed', sessionKey: 's1', kind: 'timeline' }), 150)
      return { file: answers.file }
    },
    'timeline.check': () => ({ errors: [], warnings: [], sources: ${JSON.stringify(sources)} }),
    'timeline.peaks': () => ({ peaks: '${noise}', perSecond: 20, seconds: 30 }),
  }`,
)
await page.locator('[data-clip="c150"]').waitFor()

/** Drags a clip to the empty track and back and forth there, one step in each frame, then drops it. */
const longestDraggingFrame = (clip: string) => `new Promise((resolve) => {
  const clip = document.querySelector('[data-clip="${clip}"] > button')
  const tracks = clip.closest('.timeline-tracks')
  const from = clip.getBoundingClientRect()
  const to = document.querySelector('[data-track="V2"]').getBoundingClientRect()
  const send = (type, target, step) => target.dispatchEvent(new PointerEvent(type, {
    bubbles: true, pointerId: 1, isPrimary: true, button: 0, buttons: 1,
    clientX: from.x + 2 + 150 * Math.sin(step / 15), clientY: (step ? to.y : from.y) + 10,
  }))
  tracks.setPointerCapture = () => {} // it would throw for the ids of synthetic pointers
  let count = 0, last, longest = 0
  send('pointerdown', clip, 0)
  requestAnimationFrame(function frame(now) {
    longest = Math.max(longest, now - (last ?? now))
    last = now
    if (++count < 150) send('pointermove', tracks, count)
    if (count === 150) send('pointerup', tracks, count)
    if (count < 200) requestAnimationFrame(frame)
    else resolve(longest)
  })
})`

const measureDragging = (zoomSteps: number) => async () => {
  // Starts from the fitted view each time, so that zoom steps of an earlier run do not add up.
  await page.getByRole('button', { name: '맞추기' }).click()
  for (let step = 0; step < zoomSteps; step++) await page.getByRole('button', { name: '확대' }).click()
  // Takes the best of several rounds, since other programs may disturb one.
  const rounds: number[] = []
  // These clips start at 3,000 to 3,080 seconds, around the middle of the timeline, which the
  // scrolling below brings into view.
  for (const clip of ['c150', 'c151', 'c152', 'c153', 'c154']) {
    await page.evaluate(`{
      const lane = document.querySelector('.timeline-tracks').parentElement
      lane.scrollLeft = lane.scrollWidth / 2 - 200
    }`)
    await page.locator(`[data-clip="${clip}"]`).waitFor()
    // Gives the page time to finish drawing after the zoom, the scroll or the undo of the round
    // before, which would otherwise count as slow frames of the drag.
    await pause(1000)
    // The clip moves for 149 frames and is dropped in frame 150. Another 50 frames are watched, so
    // that a delay after the release counts as well.
    rounds.push(await page.evaluate<number>(longestDraggingFrame(clip)))
    // Undoes the drop, so that the next round again finds all 300 clips on the first track and the
    // second one empty.
    await page.getByRole('button', { name: '되돌리기' }).click()
  }
  return Math.min(...rounds)
}

export default {
  'the longest frame while a clip is dragged among 300 clips and 2,000 subtitles': {
    aim: 50,
    run: measureDragging(0),
  },
  'the same seen from near': { aim: 50, run: measureDragging(8) },
}

export const close = () => page.context().browser()?.close()
