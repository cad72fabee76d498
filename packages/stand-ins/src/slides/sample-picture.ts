import { writePng } from '../png'

const [WIDTH, HEIGHT] = [760, 1080]

type Colour = readonly number[]

const mix = (from: Colour, to: Colour, share: number): Colour =>
  from.map((part, index) => part + ((to[index] ?? 0) - part) * Math.min(1, Math.max(0, share)))

const HILLS = [
  { top: 680, wave: 150, colour: [122, 118, 160] },
  { top: 790, wave: 190, colour: [72, 78, 124] },
  { top: 920, wave: 230, colour: [34, 44, 82] },
]

/** The colour of a pixel: a sun over hills, with edges that are one pixel soft. */
const colourAt = (x: number, y: number): Colour => {
  const sky = mix([58, 72, 128], [255, 190, 140], y / 680)
  const withSun = mix(sky, [255, 243, 220], 130 - Math.hypot(x - 300, y - 560))
  return HILLS.reduce(
    (behind, { top, wave, colour }) => mix(behind, colour, y - top - 45 * Math.sin(x / wave + top)),
    withSun,
  )
}

/** A landscape as a PNG file, 760 by 1080 pixels. */
export const samplePicture = (): Buffer =>
  writePng(WIDTH, HEIGHT, (row, y) => {
    for (let x = 0; x < WIDTH; x++) row.set(colourAt(x, y), 3 * x)
  })
