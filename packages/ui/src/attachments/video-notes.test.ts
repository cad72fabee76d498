import { expect, test } from 'vitest'
import { frameTimes } from './video-frames'
import { clockText, type Frame, framesNote } from './video-notes'

test('frames are the middles of equal parts', () => {
  expect(frameTimes(60, 6)).toEqual([5, 15, 25, 35, 45, 55])
  expect(frameTimes(1.5, 1)).toEqual([0.75])
  expect([frameTimes(0, 6), frameTimes(Number.NaN, 6), frameTimes(5, 0)]).toEqual([[0], [0], [0]])
})

test('moments read like a clock', () => {
  expect([0, 59.6, 3725, -1].map(clockText)).toEqual(['0:00', '1:00', '1:02:05', '0:00'])
})

test('each video is explained by the places of its pictures among all', () => {
  const [photo, a1, a2, b1] = ['photo', 'a1', 'a2', 'b1'].map((data) => ({ mediaType: 'image/png', data }))
  const trip = { name: '여행.mp4', duration: 60, upload: 1 }
  const camera = { name: '', duration: 1.5, upload: 2 }
  const frames = new Map<unknown, Frame>([
    [a1, { video: trip, at: 15 }],
    [a2, { video: trip, at: 45 }],
    [b1, { video: camera, at: 0.75 }],
  ])
  const images = [photo, a1, a2, b1].flatMap((image) => image ?? [])
  expect(
    framesNote(
      images,
      (image) => frames.get(image),
      (upload) => upload === 1,
    ),
  ).toBe(
    `[영상] 여행.mp4 (1:00) — 첨부 이미지 2~3번은 이 영상의 0:15, 0:45 장면이에요. 원본 영상 파일도 첨부했어요(소리 포함) · 더 자세히 보려면 그 파일을 직접 열어 보세요.
[영상] 카메라 영상 (0:02) — 첨부 이미지 4번은 이 영상의 0:01 장면이에요. 소리는 함께 오지 않아요.`,
  )
  expect(
    framesNote(
      images,
      () => undefined,
      () => true,
    ),
  ).toBe('')
})
