/*
 * Builds a film from three drawn pictures and a melody. Seeding writes the media files, and the
 * scene then writes the timeline that refers to them by relative path, checks it and exports it.
 * The last step reads the third tool result: only a text that starts with "Exported" leads to the
 * answer that the scene expects, and anything else is quoted as a failure.
 */
import { serializeTimeline, type Timeline, WORK_DIR } from '@pelmoria/contract'
import { writeFiles } from '../../idle-repository'
import { melody } from '../../image-providers/media/melody'
import { drawScene } from '../../image-providers/media/scene'
import type { DemoPart } from '../demo-part'
import { writeStep } from '../write-step'

const TOOL = 'mcp__pelmoria-image__video_timeline_'
/**
 * Names the timeline file and is also what the check and export calls pass, so all three must
 * agree.
 */
const NAME = '아침 빵집'
/**
 * The order here is the order on screen. Each name is also a file name under "사진", and its
 * position gives the ids: the second picture is media `p2` in clip `c2`.
 */
const PICTURES = ['굽는 아침', '첫 손님', '빵 나눔']
/**
 * Length of each clip: the three start at 0, 4 and 8, and the song ends at 12. The title's times,
 * the subtitles and the "12초" in the answer are written out by hand and do not follow a change
 * here.
 */
const SECONDS = 4

/** Shows the pictures one after the other, with dissolves and a slow zoom. */
const MORNING: Timeline = {
  version: 2,
  fps: 30,
  width: 1280,
  height: 720,
  media: {
    ...Object.fromEntries(PICTURES.map((name, at) => [`p${at + 1}`, { file: `사진/${name}.png` }])),
    song: { file: '소리/아침.wav' },
  },
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: PICTURES.map((_, at) => ({
        id: `c${at + 1}`,
        media: `p${at + 1}`,
        at: at * SECONDS,
        in: 0,
        out: SECONDS,
        transitionIn: { kind: at === 0 ? 'fade' : 'dissolve', seconds: 1 },
        keys: [
          { t: 0, scale: 1 },
          { t: SECONDS, scale: 1.15 },
        ],
      })),
    },
    {
      id: 'A1',
      kind: 'audio',
      clips: [
        { id: 'a1', media: 'song', at: 0, in: 0, out: PICTURES.length * SECONDS, fadeIn: 1, fadeOut: 2 },
      ],
    },
    {
      id: 'T1',
      kind: 'text',
      clips: [
        {
          id: 't1',
          text: '동네 빵집의 아침',
          at: 1,
          duration: 3,
          size: 0.12,
          bold: true,
          outline: '#3a2a1a',
          transitionIn: { kind: 'fade', seconds: 0.5 },
          transitionOut: { kind: 'fade', seconds: 0.5 },
        },
      ],
    },
  ],
  export: { quality: 'draft' },
}

/**
 * Timed to the clips: the first line falls within the second picture (4 to 8 seconds), the second
 * within the third (8 to 12). The timeline does not refer to this file; the person brings it in.
 */
const SUBTITLES = `1
00:00:04,500 --> 00:00:07,000
여섯 시, 첫 빵이 나와요

2
00:00:08,500 --> 00:00:11,000
남은 빵은 이웃과 나눠요
`

/** A film made of the project's pictures, which the agent cuts on a timeline and exports. */
export const films: DemoPart = {
  async seed(_engine, { project, assistant }) {
    const files: Record<string, string | Buffer> = {
      ...Object.fromEntries(PICTURES.map((name) => [`사진/${name}.png`, drawScene(name, 1280, 720)])),
      '소리/아침.wav': melody(NAME, PICTURES.length * SECONDS),
      '자막/아침.srt': SUBTITLES,
    }
    // Both folders get the same files, so the timeline's relative paths resolve in either.
    for (const dir of [project, assistant]) writeFiles(dir, files)
  },
  scenes: [
    {
      sentence: '사진 세 장으로 영상을 만들어 줘',
      shows:
        'a film, and its timeline beside the chat: play it, pull at its clips, bring in the subtitles (needs ffmpeg)',
      steps: [
        writeStep(`${WORK_DIR.timeline}/${NAME}.json`, serializeTimeline(MORNING)),
        { tool: `${TOOL}check`, input: { name: NAME } },
        { tool: `${TOOL}export`, input: { name: NAME, wait_seconds: 120 } },
        ({ results }) =>
          results[2]?.startsWith('Exported')
            ? '사진 세 장을 이어 12초 영상을 만들었어요. 재생해 보고, 클립을 끌어 고쳐 보세요.'
            : `편집은 했지만 내보내지 못했어요: ${results[2]}`,
      ],
      expected: '12초 영상을 만들었어요.',
    },
  ],
}
