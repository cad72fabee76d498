/*
 * Tests checkTimeline through its public result, using raw documents put together by small
 * builders. One test compares the whole result of a valid film, and a table then lists faulty and
 * borderline documents with the problems they must give. The last test passes sources, which adds
 * checks on media length, sound and missing files. Paths, wording and order are all compared, so
 * changing a message or the sequence of checks breaks these cases.
 */
import { expect, test } from 'vitest'
import type { Fields } from '../../common'
import type { TimelineSources } from './check-result'
import { checkTimeline } from './check-timeline'

/**
 * By default a clip uses seconds 1 to 3 of its media, which is 60 frames at 30 fps. The second
 * before its in point leaves 30 spare frames, enough for the 15 that a one-second dissolve takes
 * before the cut.
 */
const clip = (id: string, at: number, more: Fields = {}): Fields => ({
  id,
  media: 'a',
  at,
  in: 1,
  out: 3,
  ...more,
})
const text = (id: string, at: number, duration: number, more: Fields = {}): Fields => ({
  id,
  text: '제목',
  at,
  duration,
  ...more,
})
/**
 * The upper-case extension matters: the still picture row passes no sources, so the file name is
 * all there is to show that this is a picture.
 */
const film = (tracks: Fields[], more: Fields = {}): Fields => ({
  version: 2,
  fps: 30,
  width: 1920,
  height: 1080,
  media: { a: { file: 'a.mp4' }, still: { file: 'b.PNG' } },
  tracks,
  ...more,
})
const video = (...clips: Fields[]) => film([{ id: 'V1', kind: 'video', clips }])
const audio = (...clips: Fields[]) => film([{ id: 'A1', kind: 'audio', clips }])
const titles = (...clips: Fields[]) => film([{ id: 'T1', kind: 'text', clips }])
const dissolve = (seconds: number) => ({ transitionIn: { kind: 'dissolve', seconds } })
const fade = (seconds: number) => ({ kind: 'fade', seconds })

/**
 * Errors come before warnings in the list, but a row does not show which of the two a line was. A
 * problem of the document as a whole has an empty path, so its line starts with the separator.
 */
const problems = (raw: unknown, sources?: TimelineSources) => {
  const { errors, warnings } = checkTimeline(raw, { sources })
  return [...errors, ...warnings].map(({ where, message }) => `${where} | ${message}`)
}

test('a sound timeline is its own result, with each clip on the frame grid', () => {
  // The clips are given in reverse order to show that spans are sorted by start while the returned
  // timeline keeps the document's own order. The dissolve lasts 31 frames, an odd number that
  // splits into 15 before the cut and 16 after it.
  const sound = video(clip('b', 2, dissolve(31 / 30)), clip('a', 0))
  expect(checkTimeline(sound)).toEqual({
    errors: [],
    warnings: [],
    timeline: sound,
    spans: [
      { id: 'a', track: 'V1', start: 0, end: 60 },
      { id: 'b', track: 'V1', start: 60, end: 120 },
    ],
    frames: 120,
    seconds: 4,
  })
})

// Each row holds a name, a raw document and its exact problems; an empty list means that the
// document must pass. Some rows sit right on a limit: two fades of 30 frames fail in a clip of 59,
// while fades of 3 and 6 frames just fill a clip of 9. The media name "constructor" exists on
// every plain object, so that row fails if the lookup accepts inherited properties.
test.each<[string, unknown, string[]]>([
  ['no object', [], [' | 타임라인은 JSON 객체여야 해요']],
  ['no clips', video(), ['tracks | 클립이 없어요 · 내보낼 것이 없어요']],
  [
    'what only version 2 knows',
    film([{ id: 'V1', kind: 'video', clips: [clip('a', 0, dissolve(1))] }], {
      version: 1,
      export: {},
      color: 1,
    }),
    [
      ' | 모르는 키 "color"예요 · 쓸 수 있는 키: version, fps, width, height, media, tracks, markers, export',
      'export | "export"는 version 2 타임라인에서만 써요 · version을 2로 바꿔 주세요',
      'tracks[0].clips[0].transitionIn | "transitionIn"는 version 2 타임라인에서만 써요 · version을 2로 바꿔 주세요',
    ],
  ],
  [
    'the head',
    film([], { version: 3, fps: 23.98, width: 1921, height: 4322, export: { quality: 'best' } }),
    [
      'version | version은 1이나 2여야 해요',
      'fps | fps는 23.976, 24, 25, 29.97, 30, 50, 59.94, 60 중 하나여야 해요',
      'width | width는 16–7680 사이 짝수 정수여야 해요',
      'height | height는 16–4320 사이 짝수 정수여야 해요',
      'export.quality | quality는 draft, standard, high 중 하나여야 해요',
    ],
  ],
  [
    'media',
    film([{ id: 'V1', kind: 'video', clips: [clip('x', 0, { media: 'constructor' })] }], {
      media: { a: { file: '../a.mp4' }, b: {}, c: { graph: '.g', node: 'n!' } },
    }),
    [
      'media.a.file | file은 이 대화 폴더 안의 상대 경로여야 해요 · 절대 경로, .., \\, :, 숨김 폴더는 안 되고 영상·소리·이미지 파일이어야 해요',
      'media.b | media 항목은 { graph, node } 또는 { file }이어야 해요 · 받은 키: 없음',
      'media.c.graph | graph는 그래프 이름이어야 해요(경로 없이)',
      'media.c.node | node는 그래프의 노드 id여야 해요',
      'tracks[0].clips[0].media | media "constructor"가 media 목록에 없어요',
    ],
  ],
  [
    'one id for two things',
    video(clip('V1', 0)),
    ['tracks[0].clips[0].id | id "V1"가 tracks[0]에도 있어요 · id는 파일 전체에서 하나뿐이어야 해요'],
  ],
  ['an overlap', video(clip('b', 1), clip('a', 0)), ['tracks[0] | 클립 "a"와 "b"가 겹쳐요 (30프레임)']],
  [
    'less than a frame',
    video(clip('a', 0, { in: 0.5, out: 0.51 })),
    ['tracks[0].clips[0] | 클립이 한 프레임보다 짧아요'],
  ],
  [
    'a dissolve that lacks frames before the cut',
    video(clip('a', 0), clip('b', 2, { in: 0, out: 2, ...dissolve(1) })),
    [
      'tracks[0].clips[1].transitionIn | 디졸브에 원본의 in 앞 15프레임이 필요한데 0프레임뿐이에요 · in을 늘리거나 전환을 줄여 주세요',
    ],
  ],
  [
    'a still picture has all frames',
    video(clip('a', 0), clip('b', 2, { media: 'still', in: 0, out: 2, ...dissolve(1) })),
    [],
  ],
  [
    'a dissolve without a neighbour',
    video(clip('a', 0), clip('b', 3, dissolve(1))),
    ['tracks[0].clips[1].transitionIn | 디졸브할 앞 클립이 바로 붙어 있지 않아요'],
  ],
  [
    'a faulty neighbour explains itself',
    video(clip('a', 0, { volume: 9 }), clip('b', 2, dissolve(1))),
    ['tracks[0].clips[0].volume | volume는 0–4 사이 숫자여야 해요'],
  ],
  [
    'fades beside a cross-fade',
    audio(clip('a', 0, { fadeOut: 1 }), clip('b', 2, { fadeIn: 1, ...dissolve(1) })),
    [
      'tracks[0].clips[0].fadeOut | 다음 클립 "b"가 디졸브로 들어와서 fadeOut을 같이 쓸 수 없어요',
      'tracks[0].clips[1].fadeIn | 디졸브로 들어오는 클립에는 fadeIn을 같이 쓸 수 없어요',
    ],
  ],
  [
    'transitions longer than their clip',
    titles(text('t', 0, 59 / 30, { transitionIn: fade(1), transitionOut: fade(1) })),
    ['tracks[0].clips[0] | 전환이 클립보다 길어요 (60프레임 > 59프레임)'],
  ],
  ['fades that fill a clip exactly', audio(clip('a', 0, { in: 0, out: 0.3, fadeIn: 0.1, fadeOut: 0.2 })), []],
  [
    'two keys on one frame, and a value in two places',
    video(
      clip('a', 0, {
        x: 0,
        keys: [
          { t: 0, x: 0 },
          { t: 0.01, x: 1 },
          { t: 9, scale: 9 },
        ],
      }),
    ),
    [
      'tracks[0].clips[0].keys[1].t | 키의 t는 앞 키보다 한 프레임 이상 뒤여야 해요',
      'tracks[0].clips[0].keys[2].scale | scale는 0.01–4 사이 숫자여야 해요',
      'tracks[0].clips[0].keys[2].t | t(9)가 클립 길이보다 뒤예요',
      'tracks[0].clips[0].x | x가 클립과 keys에 같이 있어요 · 한 곳에만 써 주세요',
    ],
  ],
])('%s', (_name, raw, expected) => {
  expect(problems(raw)).toEqual(expected)
})

test('with the media at hand, lengths and sounds are checked too', () => {
  // At 30 fps, 3.2 seconds are 96 frames. Clips that stop at second 3, frame 90, therefore leave 6
  // frames for a dissolve.
  const sources: TimelineSources = {
    a: { kind: 'video', seconds: 3.2, audio: false },
    still: { kind: null, seconds: null },
  }
  // Only the outgoing clip is at fault, because the incoming one has 30 frames before its in point
  // and needs 15.
  expect(problems(video(clip('a', 0), clip('b', 2, dissolve(1))), sources)).toEqual([
    'tracks[0].clips[1].transitionIn | 디졸브에 앞 클립 "a"의 out 뒤 15프레임이 필요한데 원본이 6프레임뿐이에요',
  ])
  // The same silent file gave no sound error on the video track above; it matters only on an audio
  // track.
  expect(problems(audio(clip('a', 0, { out: 4 })), sources)).toEqual([
    'tracks[0].clips[0].media | "a"에는 소리가 없어서 audio 트랙에 놓을 수 없어요',
    'tracks[0].clips[0].out | out(4)이 원본 길이(3.2초)보다 길어요',
  ])
  expect(problems(video(clip('a', 0, { media: 'still' })), sources)).toEqual([
    'tracks[0].clips[0] | media "still"를 찾지 못해서 이 자리는 비어요',
  ])
})
