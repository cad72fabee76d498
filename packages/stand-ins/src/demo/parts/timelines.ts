/*
 * Scripts an agent that cuts two photos into a film: it writes the timeline file, has it checked,
 * exports it and reports the outcome. Seeding draws the photos into the project beforehand, at the
 * paths that the timeline refers to. The two clips last 3 seconds each and follow one another,
 * which makes the 6 seconds of the closing sentence.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { drawScene } from '../../image-providers/media/scene'
import type { DemoPart } from '../demo-part'

const TOOL = 'mcp__pelmoria-image__video_timeline_'
/**
 * Names the timeline file and is passed to both tools, so they find what the first step wrote.
 */
const NAME = '가게 가는 길'
/**
 * The keys are the media names that the clips use. The paths are relative to the project, and
 * their folder must be the one that seeding creates.
 */
const PHOTOS = { morning: '사진/아침.png', hill: '사진/언덕길.png' }

/**
 * These two styles are spread into the text clips, so the title and both subtitles take their look
 * from here.
 */
const title = { size: 0.12, bold: true, outline: '#00000080' }
const subtitle = { size: 0.06, y: 0.9, outline: '#000000' }

/** Two photos that come slowly closer, with a title and subtitles. */
const FILM = {
  ...{ version: 2, fps: 30, width: 1280, height: 720, export: { quality: 'draft' } },
  media: Object.fromEntries(Object.entries(PHOTOS).map(([name, file]) => [name, { file }])),
  tracks: [
    {
      ...{ id: 'V1', kind: 'video' },
      clips: [
        {
          ...{ id: 'v1', media: 'morning', at: 0, in: 0, out: 3 },
          keys: [
            { t: 0, scale: 1 },
            { t: 3, scale: 1.1 },
          ],
        },
        {
          ...{ id: 'v2', media: 'hill', at: 3, in: 0, out: 3 },
          transitionIn: { kind: 'dissolve', seconds: 1 },
          transitionOut: { kind: 'fade', seconds: 0.8 },
        },
      ],
    },
    {
      ...{ id: 'T1', kind: 'text' },
      clips: [
        {
          ...{ id: 't1', text: '동네 빵집', at: 0.5, duration: 2, ...title },
          transitionIn: { kind: 'fade', seconds: 0.5 },
        },
      ],
    },
    {
      ...{ id: 'S1', kind: 'text', subtitles: true },
      clips: [
        { id: 's1', text: '아침 여섯 시, 첫 빵이 나와요', at: 0.5, duration: 2.3, ...subtitle },
        { id: 's2', text: '언덕길 끝 빨간 지붕을 찾아 주세요', at: 3.2, duration: 2.5, ...subtitle },
      ],
    },
  ],
}

/** A film that an agent cuts from the person's photos. */
export const timelines: DemoPart = {
  async seed(_engine, { project }) {
    await mkdir(path.join(project, '사진'), { recursive: true })
    for (const file of Object.values(PHOTOS)) {
      // The photos have the film's 16:9 shape but are larger. The first clip grows to 1.1 times,
      // which needs 1280 × 1.1 = 1408 pixels of width, and 1440 covers that without stretching.
      await writeFile(path.join(project, file), drawScene(file, 1440, 810))
    }
  },
  scenes: [
    {
      sentence: '사진 두 장으로 가게 소개 영상을 만들어 줘',
      shows: 'a film on a timeline beside the chat: cut it, play it, export it (needs ffmpeg)',
      steps: [
        ({ project }) => ({
          tool: 'Write',
          input: {
            file_path: path.join(project, '.pelmoria', 'timelines', `${NAME}.json`),
            content: JSON.stringify(FILM, null, 2),
          },
        }),
        { tool: `${TOOL}check`, input: { name: NAME } },
        { tool: `${TOOL}export`, input: { name: NAME, wait_seconds: 120 } },
        ({ results }) =>
          results[2]?.startsWith('Exported')
            ? '6초짜리 영상을 만들었어요. 타임라인에서 바로 고칠 수 있어요.'
            : `타임라인은 썼지만 영상은 아직이에요: ${results[2]}`,
      ],
      expected: '6초짜리 영상을 만들었어요.',
    },
  ],
}
