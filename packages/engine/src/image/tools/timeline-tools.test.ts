/*
 * Drives the timeline tools as an agent would, through a client connected to a real tool server,
 * and compares the texts that come back. The first test is one long story on a single timeline
 * file, so its steps depend on their order: the subtitles added in the middle are what the later
 * export writes beside the film. The second test checks that the example in the skill's
 * documentation passes the timeline check.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { checkTimeline, parseJson } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { testWith } from '../../../testing/test-with'
import { openTimelines } from '../../../testing/timelines'
import { connectTo } from '../../../testing/tool-client'
import { toolServer } from '../../tool-servers'
import { timelineTools } from './timeline-tools'

const open = async () => {
  const timelines = openTimelines()
  const { cwd, service } = timelines
  const tools = timelineTools({ timelines: async () => service, sessionKey: 'a', cwd })
  const agent = await connectTo(await toolServer('pelmoria-image', '', tools))
  const call = async (name: string, input: object) => {
    const { content, isError } = await agent.callTool({ name, arguments: { ...input } })
    const items = content as { type: string; text?: string; mimeType?: string }[]
    // A picture has no text, so its MIME type stands in for it and the order of the items can be
    // compared.
    return { texts: items.map(({ text, mimeType }) => text ?? mimeType), isError }
  }
  return { ...timelines, call }
}

testWith('ffmpeg')('an agent checks a timeline, looks at it, subtitles it and exports it', async () => {
  const { cwd, write, call } = await open()
  const name = 'film'
  // The media file does not exist, which is a warning and not an error, so the timeline can still
  // be drawn and exported. Without `fps`, 0.5 s comes to 15 frames here.
  write(name, {
    media: { gone: { file: 'gone.mp4' } },
    tracks: [
      { id: 'V1', kind: 'video', clips: [{ id: 'v', media: 'gone', at: 0, in: 0, out: 0.5 }] },
      { id: 'T1', kind: 'text', clips: [{ id: 't', text: '끝', at: 0.5, duration: 0.5 }] },
    ],
  })
  const lost =
    'warnings:\n- V1/v (tracks[0].clips[0]): media "gone"를 찾지 못해서 이 자리는 비어요 · 파일이 없어요'
  expect(await call('video_timeline_check', { name })).toEqual({
    isError: undefined,
    texts: [
      [
        'timeline "film": 0 error(s), 1 warning(s) · 30 frames = 1.000 s',
        lost,
        'media:',
        '- gone: not found',
        'clips (frames [start, end)):',
        '- V1/v: 0–15',
        '- T1/t: 15–30',
      ].join('\n'),
    ],
  })
  // The times are out of order on purpose: the answer has to keep the order of the request.
  expect(await call('video_timeline_frames', { name, at: [0.5, 0] })).toMatchObject({
    texts: ['2 frame(s) of "film" as the export draws them, at 0.5 s, 0 s:', 'image/png', 'image/png'],
  })
  writeFileSync(path.join(cwd, 'ko.srt'), '00:00:00,000 --> 00:00:00,500\n안녕\n\n1\n없음\n')
  expect((await call('video_timeline_srt', { name, file: 'ko.srt' })).texts[0]).toMatch(
    /^Added 1 subtitle\(s\) from ko\.srt to "film" as track S1 .+ Skipped 1:\n- cue 2 \(line 5\): .+\nRead/,
  )
  const film = path.join(cwd, '.pelmoria/timelines/exports/film-1')
  expect((await call('video_timeline_export', { name, wait_seconds: 100 })).texts).toEqual([
    `Exported "film": ${film}.mp4 (1 s), subtitles ${film}.srt. Tell the person the path.\n${lost}`,
  ])
  // Without `wait_seconds` the call does not wait, so it answers while the new export is still at
  // 0%.
  expect((await call('video_timeline_export', { name })).texts[0]).toMatch(
    /^Export \S+ of "film" is running \(0%\)/,
  )
  // This replaces the whole timeline with an invalid one, which both tools must answer as an
  // error.
  write(name, { fps: 31 })
  expect(await call('video_timeline_check', { name })).toMatchObject({ isError: true })
  expect(await call('video_timeline_export', { name })).toMatchObject({ isError: true })
})

test('the example timeline of the skill is valid', () => {
  const file = new URL('../../../../../plugins/pelmoria/skills/videopelmoria/SKILL.md', import.meta.url)
  const blocks = [...readFileSync(file, 'utf8').matchAll(/```json\n(.+?)\n```/gs)]
  // The skill may contain other JSON blocks; the timeline is the first one with `fps`.
  // `Object(one)` keeps `in` from throwing on a block that holds a plain value.
  const example = blocks.map(([, json = '']) => parseJson(json)).find((one) => one && 'fps' in Object(one))
  // The lengths are given by hand, so the check needs neither media files nor ffmpeg.
  const video = { kind: 'video' as const, seconds: 8, audio: true }
  const sources = {
    shop: { ...video, seconds: 5 },
    bread: video,
    music: { ...video, kind: 'audio' as const },
  }
  expect(checkTimeline(example, { sources })).toMatchObject({ errors: [], warnings: [], seconds: 8 })
})
