/*
 * Draws frames with the service, exports the same timeline as a film, and requires both to look
 * alike before colours, positions and shapes are checked. All tests go through `framesOf`, which
 * writes and exports the document, cuts the requested frames out of the film with ffmpeg and
 * returns the pictures of the service. The media are made on the spot from plain colours and known
 * sizes, so the expected pixels can be calculated. Coordinates in the checks refer to a frame of
 * 320 by 180 pixels.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { TextClip, Timeline } from '@pelmoria/contract'
import { expect } from 'vitest'
import { runFfmpeg } from '../../testing/clips'
import { testWithFonts } from '../../testing/fonts'
import { difference } from '../../testing/pictures'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { openTimelines } from '../../testing/timelines'
import { encodeJpeg } from '../image/media/jpeg'
import { decodePng, encodePng } from '../image/media/png'
import { drawOver, solid } from '../image/pixels/composite'
import type { Raster } from '../image/pixels/raster'

const [RED, GREEN, BLUE, WHITE] = [
  [200, 30, 30],
  [32, 192, 64],
  [30, 30, 200],
  [255, 255, 255],
]
const FPS = 30

const plainRaster = (width: number, height: number, [r = 0, g = 0, b = 0]: number[] = []): Raster =>
  solid(width, height, { r, g, b, a: 255 })

/** A photo whose left half is red, with an Exif rotation that puts the red half on top. */
const turnedPhoto = (): Buffer => {
  // Stored as 60 by 30 with red on the left; once turned it is 30 by 60.
  const photo = plainRaster(60, 30, BLUE)
  drawOver(photo, plainRaster(30, 30, RED), 0, 0)
  const jpeg = encodeJpeg(photo, 95)
  const note = Buffer.from(
    'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0',
    'latin1',
  )
  // The length of a JPEG segment includes its own two bytes, hence the 2. The high byte is fixed
  // at 0, so the note may have at most 253 bytes.
  const head = Buffer.from([0xff, 0xe1, 0, note.length + 2])
  // The segment goes directly behind the two bytes that start every JPEG, and the picture data
  // stays as it was.
  return Buffer.concat([jpeg.subarray(0, 2), head, note, jpeg.subarray(2)])
}

/** Draws frames with the service, and checks that the exported film looks the same. */
const framesOf = async (
  { cwd, service, film }: ReturnType<typeof openTimelines>,
  timeline: Partial<Timeline>,
  times: number[],
): Promise<Raster[]> => {
  const place = await film('film', { width: 320, height: 180, fps: FPS, ...timeline })
  const { frames } = await service.frames(cwd, 'film', times, 320)
  // `n` counts frames from 0, and the sum works as an "or": the times 0, 0.5 and 1 give
  // `eq(n,0)+eq(n,15)+eq(n,30)`. The times must ascend, because ffmpeg writes the frames in the
  // order of the film.
  const picked = times.map((time) => `eq(n,${Math.round(time * FPS)})`).join('+')
  const pictures = tempFolder()
  // `passthrough` keeps ffmpeg from repeating frames to fill the gaps between the selected ones.
  // The files are numbered from 1, hence `i + 1` below.
  runFfmpeg(...['-i', place, '-vf', `select='${picked}'`, '-fps_mode', 'passthrough', `${pictures}/%d.png`])
  return frames.map(({ data }, i) => {
    const drawn = decodePng(Buffer.from(data, 'base64'))
    const filmed = decodePng(readFileSync(`${pictures}/${i + 1}.png`))
    // The film is compressed with loss, so single pixels may differ and only the mean is limited.
    expect(difference(drawn, filmed).mean).toBeLessThan(2)
    return drawn
  })
}

/** The first and last column and row that are not black. */
const edgesOf = ({ width, data }: Raster = plainRaster(1, 1)): number[] => {
  // Looks at the red channel only, which also catches a title's outline of #c00000 (192). If
  // nothing is bright enough, the edges become infinite, and the width check in the title test
  // fails.
  const pixels = Array.from({ length: data.length / 4 }, (_, i) => i).filter((i) => (data[i * 4] ?? 0) > 100)
  const columns = pixels.map((i) => i % width)
  const rows = pixels.map((i) => Math.floor(i / width))
  return [Math.min(...columns), Math.max(...columns), Math.min(...rows), Math.max(...rows)]
}

testWith('ffmpeg')('pictures and clips keep their colours, and move as their keys say', async () => {
  const timelines = openTimelines()
  const { cwd } = timelines
  const green = `color=0x20c040:s=160x90:r=${FPS}:d=2`
  runFfmpeg('-f', 'lavfi', '-i', green, '-pix_fmt', 'yuv420p', path.join(cwd, 'small.mp4'))
  // These are the values 153, 128, 64. The file is marked as BT.2020 with the HLG curve, so they
  // must be converted and come out as a clearly different colour below.
  const phone = 'color=0x998040:s=160x90:r=30:d=2'
  const asHdr = ['-colorspace', 'bt2020nc', '-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67']
  const bt2020 = ['-vf', 'scale=out_color_matrix=bt2020:out_range=tv,format=yuv420p', ...asHdr]
  runFfmpeg('-f', 'lavfi', '-i', phone, ...bt2020, path.join(cwd, 'phone.mp4'))
  // Tagged with the matrix of standard definition despite its size. A converter that guessed the
  // matrix from the 720 rows would shift the green.
  const large = ['-f', 'lavfi', '-i', green.replace('160x90', '1280x720'), '-pix_fmt', 'yuv420p']
  runFfmpeg(...large, '-colorspace', 'bt470bg', '-preset', 'ultrafast', path.join(cwd, 'android.mp4'))
  const asPalette = ['-frames:v', '1', '-pix_fmt', 'pal8', '-c:v', 'png', '-f', 'image2pipe', '-']
  writeFileSync(path.join(cwd, 'palette.png'), runFfmpeg('-f', 'lavfi', '-i', green, ...asPalette))
  writeFileSync(path.join(cwd, 'photo.jpg'), turnedPhoto())
  writeFileSync(path.join(cwd, 'white.png'), encodePng(plainRaster(40, 40, WHITE)))
  const media = {
    video: 'small.mp4',
    palette: 'palette.png',
    photo: 'photo.jpg',
    phone: 'phone.mp4',
    android: 'android.mp4',
    white: 'white.png',
  }
  // The clips last 1.1 s, so the frame at 1 s, where the last key stands, still shows them.
  const clip = (id: string, name: string, more: object) => ({
    ...{ id, kind: 'video' as const },
    clips: [{ id: name, media: name, at: 0, in: 0, out: 1.1, ...more }],
  })
  const [first, half, last] = await framesOf(
    timelines,
    {
      media: Object.fromEntries(Object.entries(media).map(([name, file]) => [name, { file }])),
      tracks: [
        clip('V1', 'video', { y: 1 }),
        clip('V2', 'palette', { x: 0.1, y: 0.2, scale: 0.1 }),
        clip('V3', 'photo', { x: 0.9, y: 0.25, scale: 0.1 }),
        clip('V5', 'phone', { x: 0.5, y: 0.1, scale: 0.1 }),
        clip('V6', 'android', { x: 0.3, y: 0.1, scale: 0.1 }),
        clip('V4', 'white', {
          y: 0.75,
          keys: [
            { t: 0, x: 0.25, scale: 0.05, opacity: 1 },
            { t: 1, x: 0.75, scale: 0.15, opacity: 0.5 },
          ],
        }),
      ],
    },
    [0, 0.5, 1],
  )
  // Four bytes per pixel, of which the alpha is left out. A missing frame gives an empty list,
  // which matches no colour.
  const colorAt = (frame: Raster | undefined, x: number, y: number) => {
    const at = (y * 320 + x) * 4
    return [...(frame?.data.subarray(at, at + 3) ?? [])]
  }
  const near = (color: number[] | undefined) =>
    color?.map((part) => expect.toSatisfy((value: number) => Math.abs(value - part) <= 8))
  // The small film is centred on the bottom edge, so it fills row 150 and is the background of the
  // white square. The next two points are the centres of the palette picture (0.1 × 320, 0.2 ×
  // 180) and of the large clip (0.3 × 320, 0.1 × 180).
  expect(colorAt(first, 20, 150)).toEqual(near(GREEN))
  expect(colorAt(first, 32, 36)).toEqual(near(GREEN))
  expect(colorAt(first, 96, 18)).toEqual(near(GREEN))
  // The turned photo is 32 wide and 64 high around row 45, so it covers rows 13 to 77. Red must
  // fill it down to row 45 and blue the rest; without the rotation the colours would lie side by
  // side.
  expect(colorAt(first, 288, 25)).toEqual(near(RED))
  expect(colorAt(first, 288, 65)).toEqual(near(BLUE))
  // The expected colour was computed with zimg, another converter.
  expect(colorAt(first, 160, 18)).toEqual(near([198, 135, 50]))
  // The white square is 16 pixels wide at x = 80, then 32 at 160, then 48 at 240.
  expect([70, 74, 86, 90].map((x) => colorAt(first, x, 135))).toEqual([GREEN, WHITE, WHITE, GREEN].map(near))
  // Halfway between the keys the opacity is 0.75, so red is 0.75 × 255 + 0.25 × 32, about 199.
  const mixed = [200, 239, 207]
  // The square now covers columns 144 to 176. Each edge is probed two pixels outside and two
  // pixels inside.
  expect([142, 146, 174, 178].map((x) => colorAt(half, x, 135))).toEqual(
    [GREEN, mixed, mixed, GREEN].map(near),
  )
  // At opacity 0.5 each channel is the mean of white and the green behind it, such as (255 + 32) /
  // 2 for red.
  const faint = [144, 224, 160]
  expect([214, 218, 262, 266].map((x) => colorAt(last, x, 135))).toEqual(
    [GREEN, faint, faint, GREEN].map(near),
  )
})

testWith('ffmpeg')(
  'a film that is half seen keeps its colours, and pixels that are no squares their shape',
  async () => {
    const timelines = openTimelines()
    const light = ['-f', 'lavfi', '-i', `color=0x00fe00:s=160x90:r=${FPS}:d=2`, '-pix_fmt', 'yuv420p']
    // The pixels are not square: 60 by 90 stored pixels are shown as 160 by 90.
    const stored = ['-f', 'lavfi', '-i', `color=0x20c040:s=60x90:r=${FPS}:d=2`, '-vf', 'setsar=8/3']
    const bt709 = ['-colorspace', 'bt709', '-vf', 'scale=out_color_matrix=bt709:out_range=tv']
    runFfmpeg(...light, ...bt709, path.join(timelines.cwd, 'light.mp4'))
    runFfmpeg(...stored, '-pix_fmt', 'yuv420p', path.join(timelines.cwd, 'dv.mp4'))
    const clip = (id: string, media: string, more: object) => ({
      ...{ id, kind: 'video' as const },
      clips: [{ id: media + id, media, at: 0, in: 0, out: 1, ...more }],
    })
    const [frame] = await framesOf(
      timelines,
      {
        media: { light: { file: 'light.mp4' }, dv: { file: 'dv.mp4' } },
        tracks: [
          clip('V1', 'light', {}),
          clip('V2', 'light', { opacity: 0.5, scale: 0.5 }),
          clip('V3', 'dv', { x: 0.25, scale: 0.2 }),
          clip('V4', 'dv', { x: 0.75, keys: [{ t: 0, scale: 0.2 }] }),
        ],
      },
      [0],
    )
    const at = (x: number, y: number) => [...(frame?.data.subarray((y * 320 + x) * 4).subarray(0, 3) ?? [])]
    // The light green has 254 in this channel and the green of dv.mp4 has 192, so the limits 245
    // and 210 tell them apart despite rounding.
    const expectGreen = (x: number, y: number) => expect(at(x, y)[1]).toBeGreaterThan(245)
    expectGreen(10, 10)
    // Here the half transparent clip lies over the same colour. Mixing 254 with 254 must give 254
    // again, so a darker value would show that the two layers were converted differently.
    expectGreen(160, 90)
    // Each of the two clips of dv.mp4 covers 64 by 36 pixels.
    for (const middle of [80, 240]) {
      // The clip reaches 18 rows from its middle, so 15 is inside and 21 outside. If its pixels
      // were taken for squares, it would be 96 rows high, and 21 would be inside too.
      expect(at(middle, 90 - 15)[1]).toBeLessThan(210)
      expectGreen(middle, 90 - 21)
      expect(at(middle - 28, 90)[1]).toBeLessThan(210)
    }
  },
)

testWith('ffmpeg')(
  'what is transparent stays so, also in a WebM, and its edge gets no dark rim',
  async () => {
    const timelines = openTimelines()
    const { cwd } = timelines
    writeFileSync(path.join(cwd, 'white.png'), encodePng(plainRaster(320, 180, WHITE)))
    // A white square in the middle. The hidden pixels around it are black.
    const logo = solid(240, 240, { r: 0, g: 0, b: 0, a: 0 })
    // The square leaves a margin of 55 pixels on each side. Scaling 240 pixels down to 64 blends
    // its edge with that margin, and the hidden black must not get into the result.
    drawOver(logo, plainRaster(130, 130, WHITE), 55, 55)
    writeFileSync(path.join(cwd, 'logo.png'), encodePng(logo))
    // The looped picture becomes a film of one second. `-pattern_type none` makes ffmpeg take the
    // path literally, and libvpx needs `-auto-alt-ref 0` to encode transparency.
    const toWebm = (codec: string) =>
      runFfmpeg(
        ...['-loop', '1', '-f', 'image2', '-pattern_type', 'none', '-framerate', `${FPS}`, '-t', '1'],
        ...['-i', path.join(cwd, 'logo.png')],
        ...['-c:v', codec, '-crf', '4', '-b:v', '2M', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'],
        path.join(cwd, `${codec}.webm`),
      )
    for (const codec of ['libvpx', 'libvpx-vp9']) toWebm(codec)
    const media = { white: 'white.png', logo: 'logo.png', vp8: 'libvpx.webm', vp9: 'libvpx-vp9.webm' }
    const clip = (id: string, name: string, more: object) => ({
      ...{ id, kind: 'video' as const },
      clips: [{ id: `c${id}`, media: name, at: 0, in: 0, out: 0.5, ...more }],
    })
    const [frame] = await framesOf(
      timelines,
      {
        media: Object.fromEntries(Object.entries(media).map(([name, file]) => [name, { file }])),
        tracks: [
          clip('V1', 'white', {}),
          clip('V2', 'logo', { x: 0.2, scale: 0.2 }),
          clip('V3', 'logo', { x: 0.4, keys: [{ t: 0, scale: 0.2 }] }),
          clip('V4', 'vp8', { x: 0.6, scale: 0.2 }),
          clip('V5', 'vp9', { x: 0.8, scale: 0.2 }),
        ],
      },
      [0.1],
    )
    // White lies on white, so the whole frame must stay bright. One dark byte would reveal a lost
    // transparency or a rim; the alpha bytes are 255 in an opaque frame and do not disturb.
    expect(frame?.data.reduce((darkest, part) => Math.min(darkest, part), 255)).toBeGreaterThan(240)
  },
)

testWithFonts('a title that comes closer and stands still looks as one that never moved', async () => {
  const title = (id: string, at: number, more: Partial<TextClip>): TextClip => ({
    ...{ id, text: '왼쪽에서 시작하는 긴 제목', at, duration: 0.3, size: 0.12, outline: '#c00000' },
    ...more,
  })
  // The zoom ends 0.2 s into a clip of 0.3 s. The requested times are each 0.2 s after the start
  // of a title, when a moved one has just reached scale 1.
  const zoom = [
    { t: 0, scale: 3 },
    { t: 0.2, scale: 1 },
  ]
  const left = { align: 'left' as const, x: 0.03, y: 0.4 }
  const [plainLeft, movedLeft, plainMiddle, movedMiddle] = await framesOf(
    openTimelines(),
    {
      tracks: [
        {
          ...{ id: 'T1', kind: 'text' },
          clips: [
            title('a', 0, left),
            title('b', 0.3, { ...left, keys: zoom }),
            title('c', 0.6, {}),
            title('d', 0.9, { keys: zoom }),
          ],
        },
      ],
    },
    [0.2, 0.5, 0.8, 1.1],
  )
  for (const [still, moved] of [
    [plainLeft, movedLeft],
    [plainMiddle, movedMiddle],
  ]) {
    const [left = 0, right = 0, top = 0, bottom = 0] = edgesOf(still)
    // Proves that the title was drawn at all, and wide enough for a shift to be noticed.
    expect(right - left).toBeGreaterThan(200)
    const near = (edge: number) => expect.toSatisfy((seen: number) => Math.abs(seen - edge) <= 2)
    expect(edgesOf(moved)).toEqual([near(left), near(right), near(top), near(bottom)])
  }
})
