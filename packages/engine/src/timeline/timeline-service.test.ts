import { mkdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { parseJson, type Timeline } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { runFfmpeg, writeSound } from '../../testing/clips'
import { testWithFonts } from '../../testing/fonts'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { openTimelines } from '../../testing/timelines'
import { ffmpegAt } from '../image/ffmpeg/ffmpeg-at'
import { pngHeader } from '../image/media/png'
import { spawnProcess } from '../process'

const FFMPEG_MISSING = /^ffmpeg가 없어요/

const textClip = (id: string, at: number, duration: number) => ({ id, text: '글', at, duration })
const SHORT: Partial<Timeline> = {
  tracks: [{ id: 'T', kind: 'text', clips: [textClip('t', 0, 1 / 3)] }],
}

test('a timeline is read by its plain name alone, and without ffmpeg it can still be checked', async () => {
  const { cwd, service, write } = openTimelines({ ffmpeg: () => undefined })
  write('film', { ...SHORT, media: { a: { file: 'a.mp4' } } })
  write('list', '[1]')
  write('broken', '{')
  writeFileSync(path.join(cwd, 'a.mp4'), '\0\0\0\x18ftypisom\0\0\0\0')
  expect(await service.check(cwd, ' film.json ')).toMatchObject({
    ...{ name: 'film', errors: [], frames: 10 },
    sources: { a: { kind: 'video', seconds: null, audio: false, file: 'a.mp4' } },
  })
  expect((await service.check(cwd, 'list')).errors).toHaveLength(1)
  for (const [name, error] of [
    ['../film', '타임라인 이름으로 쓸 수 없어요 · 경로 없이 이름만 주세요'],
    [undefined, '타임라인 이름으로 쓸 수 없어요 · 경로 없이 이름만 주세요'],
    ['other', '"other" 타임라인이 없어요'],
    ['broken', '"broken" 타임라인이 JSON이 아니에요'],
  ]) {
    await expect(service.check(cwd, name)).rejects.toThrow(error)
  }
  await expect(service.frames(cwd, 'film', [0])).rejects.toThrow(FFMPEG_MISSING)
  await expect(service.export('a', cwd, 'film')).rejects.toThrow(FFMPEG_MISSING)
})

testWithFonts('the check names the emoji that no font of this PC has', async () => {
  const { cwd, service, write } = openTimelines({ ffmpeg: () => undefined })
  const clips = [textClip('a', 0, 1), { ...textClip('b', 1, 1), text: '끝 \u{1fffd}' }] // no emoji yet
  write('film', { tracks: [{ id: 'T', kind: 'text', clips }] })
  const message = '이 PC의 글꼴로 그릴 수 없는 이모지는 빼고 그려요: \u{1fffd}'
  const { warnings } = await service.check(cwd, 'film')
  const place = { where: 'tracks[0].clips[1].text', track: 'T', clip: 'b' }
  expect(warnings).toEqual([{ ...place, message, emoji: ['\u{1fffd}'] }])
})

testWith('ffmpeg')('frames come in the order in which they are asked for, each drawn once', async () => {
  const { cwd, service, write } = openTimelines()
  write('film', SHORT)
  const { frames } = await service.frames(cwd, 'film', [99_999, 0, 0.001], 101)
  expect(frames.map(({ at }) => at)).toEqual([99_999, 0, 0.001])
  expect(frames[1]?.data).toBe(frames[2]?.data)
  expect(pngHeader(Buffer.from(frames[0]?.data ?? '', 'base64'))).toEqual({ width: 102, height: 26 })

  write('empty', {})
  write('wrong', { fps: 31 })
  await expect(service.frames(cwd, 'empty', [0])).rejects.toThrow('타임라인에 클립이 없어요')
  await expect(service.frames(cwd, 'wrong', [0])).rejects.toThrow('타임라인에 오류가 1개 있어요')
  for (const at of [[], [-1], [Number.NaN], 'now', Array(9).fill(0)]) {
    await expect(service.frames(cwd, 'film', at)).rejects.toThrow('시각(at)은')
  }
  await expect(service.frames(cwd, 'film', [0], 1281)).rejects.toThrow('폭(width)은')
})

test('media files are read in pieces, and only those that a timeline may name', async () => {
  const { cwd, service, write } = openTimelines({ ffmpeg: () => undefined })
  const outside = path.join(tempFolder(), 'x.wav')
  const sound = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1')
  for (const file of [outside, path.join(cwd, 'a.wav')]) writeFileSync(file, sound)
  truncateSync(path.join(cwd, 'a.wav'), 4_194_304 + 5)
  symlinkSync(outside, path.join(cwd, 'link.wav'))
  mkdirSync(path.join(cwd, 'folder.mp4'))
  writeFileSync(path.join(cwd, 'text.mp3'), 'no sound at all')
  const file = (name: string) => ({ file: name })
  write('film', {
    media: {
      ...{ a: file('a.wav'), link: file('link.wav'), folder: file('folder.mp4'), text: file('text.mp3') },
      ...{ up: file('../x.wav'), gone: file('gone.mp4'), made: { graph: '컵', node: 'cup' } },
    },
  })
  const pieces = await Promise.all(
    [0, 4_194_304, 9_999_999].map((at) => service.readChunk(cwd, 'film', 'a', at)),
  )
  expect(pieces.map(({ data }) => Buffer.from(data, 'base64').length)).toEqual([4_194_304, 5, 0])
  expect(pieces[2]).toMatchObject({ size: 4_194_309, mediaType: 'audio/wav' })
  for (const [media, error] of [
    ['link', '경로에 링크가 있어서 읽지 않았어요'],
    ['folder', '파일이 아니에요'],
    ['text', '영상·소리·이미지 파일이 아니에요'],
    ['up', '경로를 쓸 수 없어요'],
    ['gone', '파일이 없어요'],
    ['made', '그래프 "컵"의 노드 "cup" 결과가 아직 없어요'],
    ['constructor', '타임라인에 media "constructor"가 없어요'],
  ] as const) {
    await expect(service.readChunk(cwd, 'film', media, 0)).rejects.toThrow(error)
  }
  await expect(service.readChunk(cwd, 'film', 'a', 1.5)).rejects.toThrow('타임라인에 media "a"가 없어요')
})

testWith('ffmpeg')('waveforms are decoded once for each file, two at a time', async () => {
  let [running, most, decoded] = [0, 0, 0]
  const { cwd, service, write } = openTimelines({
    ffmpeg: () =>
      ffmpegAt('ffmpeg', (program, args, options) => {
        const child = spawnProcess(program, args, options)
        if (!args.includes('s16le')) return child
        decoded++
        most = Math.max(most, ++running)
        return child.on('close', () => running--)
      }),
  })
  const names = ['a', 'b', 'c']
  for (const name of names) writeSound(path.join(cwd, `${name}.wav`), 400, 1)
  // Half a second of silence before the tone.
  runFfmpeg('-i', path.join(cwd, 'a.wav'), '-af', 'adelay=500', path.join(cwd, 'late.wav'))
  runFfmpeg('-f', 'lavfi', '-i', 'color=s=16x16:d=0.1', path.join(cwd, 'silent.mp4'))
  // Phones store sound recordings as .m4a with the brand "mp42" and a cover picture.
  runFfmpeg(
    ...['-i', path.join(cwd, 'a.wav'), '-i', path.join(cwd, 'silent.mp4'), '-map', '0', '-map', '1'],
    ...['-frames:v', '1', '-c:v', 'mjpeg', '-pix_fmt', 'yuvj420p', '-disposition:v', 'attached_pic'],
    ...['-f', 'mp4', '-brand', 'mp42', path.join(cwd, 'phone.m4a')],
  )
  const media = [...names, 'late'].map((name) => [name, { file: `${name}.wav` }] as const)
  write('film', {
    media: { ...Object.fromEntries(media), silent: { file: 'silent.mp4' }, phone: { file: 'phone.m4a' } },
  })
  expect((await service.check(cwd, 'film')).sources.phone).toMatchObject({ kind: 'audio', seconds: 1 })
  const peaks = (name: string) => service.peaks(cwd, 'film', name)
  const [late] = await Promise.all([peaks('late'), peaks('late'), ...names.map(peaks)])
  expect([decoded, most]).toEqual([4, 2])
  expect(late).toMatchObject({ seconds: 1.5, perSecond: 50 })
  const bins = [...Buffer.from(late?.peaks ?? '', 'base64')]
  expect(bins.findIndex((bin) => bin > 5)).toBe(25)
  expect(bins[50]).toBeCloseTo(32, -1) // an eighth of full scale
  await expect(peaks('silent')).rejects.toThrow('이 원본에는 소리가 없어요')
})

test('a subtitle file becomes a track, unless the timeline changed meanwhile', async () => {
  const { cwd, service, write } = openTimelines()
  const deep = path.join(cwd, 'a/b/c')
  mkdirSync(path.join(deep, 'd'), { recursive: true })
  mkdirSync(path.join(cwd, 'node_modules'))
  const srt = '1\n00:00:01,000 --> 00:00:02,000\n하나\n\n2\n00:00:03,000 --> 00:00:03,001\n둘\n'
  for (const folder of [cwd, deep, path.join(deep, 'd'), path.join(cwd, 'node_modules')]) {
    writeFileSync(path.join(folder, '자막 10.srt'), srt)
  }
  writeFileSync(path.join(cwd, '자막 9.srt'), '')
  expect(await service.srt(cwd)).toEqual({ files: ['a/b/c/자막 10.srt', '자막 9.srt', '자막 10.srt'] })
  expect(await service.srt(cwd, '자막 10.srt', 25)).toMatchObject({
    cues: [{ at: 1, duration: 1, text: '하나' }],
    skippedCount: 1,
  })
  await expect(service.srt(cwd, '자막 10.srt', 31)).rejects.toThrow('fps를 쓸 수 없어요')
  await expect(service.srt(cwd, '../자막 10.srt')).rejects.toThrow('자막 파일 경로를 쓸 수 없어요')
  await expect(service.srt(cwd, 'gone.srt')).rejects.toThrow('자막 파일이 없어요')

  write('film', { version: 1, tracks: [{ id: 'S1', kind: 'text', clips: [textClip('s1', 0, 1)] }] })
  const file = path.join(cwd, '.pelmoria/timelines/film.json')
  const adding = service.addSubtitles(cwd, 'film', '자막 10.srt')
  const changed = readFileSync(file, 'utf8').replace('글', '다른 글')
  writeFileSync(file, changed)
  await expect(adding).rejects.toThrow('타임라인이 그사이 바뀌어서 쓰지 않았어요')
  expect(readFileSync(file, 'utf8')).toBe(changed)

  expect(await service.addSubtitles(cwd, 'film', '자막 10.srt')).toMatchObject({ track: 'S2', cues: 1 })
  expect(parseJson(readFileSync(file, 'utf8'))).toMatchObject({
    version: 2,
    tracks: [{ id: 'S1' }, { subtitles: true, clips: [{ id: 's2', text: '하나', at: 1, duration: 1 }] }],
  })
  write('full', { tracks: Array.from({ length: 16 }, (_, i) => ({ id: `T${i}`, kind: 'text', clips: [] })) })
  await expect(service.addSubtitles(cwd, 'full', '자막 10.srt')).rejects.toThrow('트랙이 이미 16개라서')
})
