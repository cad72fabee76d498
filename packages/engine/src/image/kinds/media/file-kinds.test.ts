/*
 * Checks the nodes that bring clips and sounds in from the conversation's folder and the one that
 * saves finished clips under a name. The files are mostly a few bytes with the right beginning,
 * since the type is read from there and not from the file's name. Only the phone recording needs
 * ffmpeg to make a real file.
 */
import { mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { runFfmpeg } from '../../../../testing/clips'
import { testRun } from '../../../../testing/image-run-context'
import { tempFolder } from '../../../../testing/temp-db'
import { testWith } from '../../../../testing/test-with'
import { MEDIA_INPUT_KINDS, VIDEO_OUTPUT_KIND } from './file-kinds'

/**
 * Just the start of a file, enough to be recognised as a video but not to be played.
 */
const MP4 = Buffer.from('\0\0\0\x18ftypmp42\0\0\0\0', 'latin1')
const PNG = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\0\0\0\0\0', 'latin1')

test('an input is a plain file of the folder that holds what its kind says', async () => {
  const cwd = tempFolder()
  const at = (name: string) => path.join(cwd, name)
  mkdirSync(at('clips'))
  writeFileSync(at('clips/a.mp4'), MP4)
  writeFileSync(at('picture.mp4'), PNG)
  writeFileSync(at('large.mp4'), MP4)
  // Stretches the file to one byte over the limit without writing 512 MB. Its beginning stays that
  // of an MP4, so only the size can be at fault.
  truncateSync(at('large.mp4'), 512 * 1024 * 1024 + 1)
  // The link leads to a folder inside cwd and is refused all the same.
  symlinkSync(at('clips'), at('linked'))
  const read = (kind: keyof typeof MEDIA_INPUT_KINDS, file: string) =>
    MEDIA_INPUT_KINDS[kind].run(testRun({ kind, params: { path: file } }, { cwd }).context)

  const value = { type: 'video', path: at('clips/a.mp4'), mediaType: 'video/mp4' }
  expect(await read('video_input', 'clips/a.mp4')).toMatchObject({ values: [value], costUsd: 0 })
  const outside = path.join(path.dirname(cwd), 'a.mp4')
  // Each row breaks one rule. An absolute path counts as much as one with dots, and the last two
  // rows hold real media of the wrong type.
  for (const [kind, file, message] of [
    ['video_input', ' ', '입력 영상의 경로(path)가 비어 있어요'],
    ['video_input', '../a.mp4', '입력 영상은(는) 이 대화의 폴더 안에 있어야 해요'],
    ['audio_input', outside, '입력 소리은(는) 이 대화의 폴더 안에 있어야 해요'],
    ['video_input', 'linked/a.mp4', '입력 영상 경로에 링크가 있어서 읽지 않았어요'],
    ['video_input', 'clips', '입력 영상이(가) 파일이 아니에요'],
    ['video_input', 'gone.mp4', '입력 영상을(를) 찾지 못했어요'],
    ['video_input', 'large.mp4', '입력 영상이(가) 너무 커요 (512MB까지)'],
    ['video_input', 'picture.mp4', '입력 파일이 MP4·MOV·WebM 영상이 아니에요'],
    ['audio_input', 'clips/a.mp4', '입력 파일이 MP3·WAV·M4A·OGG 소리가 아니에요'],
  ] as const)
    await expect(read(kind, file)).rejects.toThrow(message)
})

testWith('ffmpeg')(
  'a recording of a phone is a sound, though its first bytes are those of a video',
  async () => {
    const cwd = tempFolder()
    // The brand mp42 gives this sound the same beginning as a video, so the first bytes alone
    // cannot settle the type.
    runFfmpeg(
      '-f',
      'lavfi',
      '-i',
      'sine=d=0.1',
      '-f',
      'mp4',
      '-brand',
      'mp42',
      path.join(cwd, '음성 001.m4a'),
    )
    const node = { kind: 'audio_input', params: { path: '음성 001.m4a' } } as const
    const { values } = await MEDIA_INPUT_KINDS.audio_input.run(testRun(node, { cwd }).context)
    expect(values).toMatchObject([{ type: 'audio', mediaType: 'audio/mp4' }])
  },
)

test('finished clips are saved under the name, numbered where there are several', async () => {
  const save = async (...types: string[]) => {
    const { context, value } = testRun({ kind: 'video_output', params: { name: ' 내 film ' } })
    context.inputs.video = types.map((mediaType) => value({ mediaType, data: MP4 }))
    const { values } = await VIDEO_OUTPUT_KIND.video_output.run(context)
    return values.map((file) => file.type === 'video' && path.basename(file.path))
  }
  // Numbers start at 1 and appear only with several clips. The ending follows the media type, as
  // the bytes are the same, and the spaces around the name are gone.
  expect(await save('video/mp4', 'video/quicktime')).toEqual(['내 film-1.mp4', '내 film-2.mov'])
  expect(await save('video/webm')).toEqual(['내 film.webm'])
})

// Among these, "con" is a device name that Windows reserves.
test.each(['', 'a/b', '..', 'con', 'x'.repeat(61)])('a film cannot be named %j', (name) => {
  const node = { id: 'n', kind: 'video_output', params: { name }, where: 'local' } as const
  expect(VIDEO_OUTPUT_KIND.video_output.check(node, [])).toMatch(/^params.name .* is required$/)
})
