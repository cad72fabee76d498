// The timeline editor with a simulated engine, which stores files and checks them as the real one does.
import { readFileSync } from 'node:fs'
import {
  checkTimeline,
  type ResultEntry,
  serializeTimeline,
  type Timeline,
  type TimelineSources,
  type WorkFile,
} from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'
import { GRAPHS, graphEntry, openGraphs, pictureOf, withGraphs } from './generation-page'
import { openOtherPc, PHONE } from './other-pc-page'

/**
 * The clip's number selects its media, so `c2` plays `v_1-2`. `out` is a position in the source,
 * not a length: from 1 for 3.5 seconds gives 4.5. Placed at 4, that clip ends at 7.5, exactly
 * where `c3` starts.
 */
const shot = (id: string, at: number, from: number, seconds: number, more: object = {}) => ({
  id,
  media: `v_1-${id.slice(1)}`,
  at,
  in: from,
  out: from + seconds,
  ...more,
})

/**
 * As subtitles these start at 1, 3.6, 6.2 and 8.8 seconds. Each lasts 2.2, which leaves gaps of
 * 0.4, and the last ends at 11, before the film does at 12.
 */
const LINES = ['오늘도 시작이에요', '반죽이 쉬는 동안', '첫 손님을 기다려요', '와, 따뜻해!']

/** A short film of three shots with a title, subtitles and music. */
export const BAKERY_FILM: Timeline = {
  version: 2,
  fps: 30,
  width: 1920,
  height: 1080,
  media: {
    'v_1-1': { graph: 'story', node: 'v_1-1' },
    'v_1-2': { graph: 'story', node: 'v_1-2' },
    'v_1-3': { graph: 'story', node: 'v_1-3' },
    song: { file: 'sounds/morning.mp3' },
  },
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: [
        shot('c1', 0, 0, 4, { transitionIn: { kind: 'fade', seconds: 0.5 } }),
        shot('c2', 4, 1, 3.5, { transitionIn: { kind: 'dissolve', seconds: 1 } }),
        shot('c3', 7.5, 0.5, 4.5, { transitionOut: { kind: 'fade', seconds: 1 } }),
      ],
    },
    {
      id: 'A1',
      kind: 'audio',
      clips: [{ id: 'a1', media: 'song', at: 0, in: 0, out: 12, volume: 0.8, fadeIn: 1, fadeOut: 2 }],
    },
    {
      id: 'T1',
      kind: 'text',
      clips: [
        {
          id: 't1',
          text: '새벽 빵집',
          at: 0.5,
          duration: 3,
          size: 0.14,
          bold: true,
          outline: '#7a2048',
          keys: [
            { t: 0, x: 0.5, y: 0.45, opacity: 0 },
            { t: 1, x: 0.5, y: 0.4, opacity: 1 },
          ],
        },
      ],
    },
    {
      id: 'S1',
      kind: 'text',
      subtitles: true,
      clips: LINES.map((text, at) => ({
        id: `s${at + 1}`,
        text,
        at: 1 + at * 2.6,
        duration: 2.2,
        y: 0.9,
        size: 0.06,
      })),
    },
  ],
  markers: [{ at: 7.5, note: '첫 손님' }],
}

/**
 * The keys must be those of the film's `media`. Each source is longer than the part in use: the
 * shots reach 5 of 6 seconds, the song 12 of 30.
 */
export const FILM_SOURCES: TimelineSources = {
  ...Object.fromEntries(
    ['v_1-1', 'v_1-2', 'v_1-3'].map((name) => [
      name,
      { kind: 'video', seconds: 6, audio: true, file: `.pelmoria/image/results/${name}.mp4` },
    ]),
  ),
  song: { kind: 'audio', seconds: 30, audio: true, file: 'sounds/morning.mp3' },
}

export interface TimelineFolder {
  /**
   * Saving changes this array in place, so a test that keeps a reference sees what was saved and
   * can swap entries itself.
   */
  files: WorkFile[]
  sources: TimelineSources
  /** The files of the media, on this PC. */
  media?: Record<string, string>
  clock?: number
}

/**
 * `updatedAt` acts as the revision that a save must name as its `base`.
 */
export const timelineFile = (name: string, timeline: Timeline, updatedAt = 1): WorkFile => ({
  name,
  text: serializeTimeline(timeline),
  updatedAt,
})

/**
 * Bytes before encoding; a full chunk becomes 1,333,336 characters of base64.
 */
const CHUNK = 1_000_000

/** The invented loudness of a song, with 20 values for each second. */
const peaks = Buffer.from(
  Array.from(
    { length: 600 },
    (_, at) => 90 + 80 * Math.sin(at / 9) * Math.sin(at / 3.1) + 70 * (at % 10 === 0 ? 1 : 0),
  ),
)

/** An engine with these timelines, which a test may change. */
export const withTimelines = (folder: TimelineFolder): Answers => {
  // The array is taken once, so a test must change its entries rather than assign a new one to the
  // folder. `sources` is read again at each check.
  const { files, media = {} } = folder
  // Starts above the default revision of 1, so the first save gets 11 and cannot be mistaken for
  // the initial file.
  let clock = 10
  return {
    'work.list': ({ kind }) => ({ dir: '', files: kind === 'timeline' ? [...files] : [] }),
    'work.save': ({ name, text, base }) => {
      const at = files.findIndex((file) => file.name === name)
      const old = files[at]
      // A save based on an outdated revision stores nothing and returns the current file. A new
      // name has no old revision and skips this check.
      if (old && old.updatedAt !== base) return { file: old, conflict: true }
      const file = { name, text, updatedAt: ++clock }
      // Replaces the file at its index. For a new name the index is the array's length, so nothing
      // is removed and the file is appended.
      files.splice(at < 0 ? files.length : at, 1, file)
      return { file }
    },
    'timeline.check': ({ name }) => {
      const text = files.find((file) => file.name === name)?.text ?? ''
      const { timeline, ...check } = checkTimeline(JSON.parse(text), { sources: folder.sources })
      return { ...check, name, sources: folder.sources }
    },
    'timeline.readChunk': ({ media: name, offset = 0 }) => {
      // `size` is the length of the whole file, which tells the caller when to stop: 2,500,000
      // bytes take offsets 0, 1,000,000 and 2,000,000, and the last chunk has 500,000.
      const bytes = readFileSync(String(media[name]))
      const data = bytes.subarray(offset, offset + CHUNK).toString('base64')
      return { data, size: bytes.length, mediaType: '' }
    },
    'timeline.peaks': () => ({ peaks: peaks.toString('base64'), perSecond: 20, seconds: 30 }),
  }
}

/**
 * The film uses the first three of these; the fourth is a result that no clip refers to.
 */
const RESULTS: ResultEntry[] = [1, 2, 3, 4].map((shot) => ({
  file: `results/v_1-${shot}.mp4`,
  graph: 'story',
  nodeId: `v_1-${shot}`,
  runId: 'r',
  preview: pictureOf(`results/v_1-${shot}.png`),
  at: shot,
}))

const FILM_GRAPHS = { graphs: [graphEntry('story', GRAPHS.story)], results: RESULTS }

/**
 * A function, because saves change the `files` array and one screen's edits must not reach the
 * next.
 */
const bakery = (): TimelineFolder => ({
  files: [timelineFile('새벽 빵집.json', BAKERY_FILM)],
  sources: FILM_SOURCES,
})

/** The conversation with these timelines, in the video tab. */
export const openTimelines = (
  app: ApplicationPage,
  folder: Partial<TimelineFolder> = {},
  answers: Answers = {},
): Promise<Page> =>
  openGraphs(app, FILM_GRAPHS, {
    tab: 'VideoPelmoria',
    answers: { ...withTimelines({ ...bakery(), ...folder }), ...answers },
  })

export const TIMELINE_SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'a timeline with a selected clip, its media and subtitles to bring in': async (app) => {
    const page = await openTimelines(
      app,
      {},
      {
        'timeline.srt': () => ({ files: ['자막/1화.srt'] }),
        'timeline.export': () => ({ id: 'e' }),
      },
    )
    // The clip is selected before the panels are opened, and the wait for the subtitle file shows
    // that the list has been answered.
    await app.button(/^t1 · /).click()
    for (const name of ['내보내기', /^클립 목록/, '자막 가져오기']) await app.button(name).click()
    await app.button('자막/1화.srt').waitFor()
    return page
  },

  'a timeline that the agent has changed and broken': async (app) => {
    // Kept here so that the file can be replaced behind the page's back below.
    const files = [timelineFile('새벽 빵집.json', BAKERY_FILM)]
    const page = await openTimelines(app, { files })
    // The intact timeline must be on screen first. Otherwise the page could load the broken text
    // from the start, and no change would be shown.
    await app.button(/^c1 · /).waitFor()
    // These replacements depend on the exact spacing that `serializeTimeline` writes. They make
    // the volume 8 and add a key `a`.
    const text = files[0]?.text
      .replace('"volume": 0.8', '"volume": 8')
      .replace('"fps": 30', '"fps": 30, "a": 1')
    files[0] = { name: '새벽 빵집.json', text: String(text), updatedAt: 99 }
    // Swapping the array entry notifies nobody, so the page has to be told that there is something
    // to load.
    await app.tell({ type: 'work.changed', sessionKey: 's1', kind: 'timeline' })
    await page.getByText('손으로 고칠 수 없어요').waitFor()
    return page
  },

  "another PC's timeline on a phone": async (app) => {
    const page = await openOtherPc(app, { ...withGraphs(FILM_GRAPHS), ...withTimelines(bakery()) })
    await page.setViewportSize(PHONE)
    await app.button('영상 1').click()
    await page.getByRole('dialog').getByText('보기와 내보내기만').waitFor()
    return page
  },
}
