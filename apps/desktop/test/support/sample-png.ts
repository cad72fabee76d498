import { PNG } from 'pngjs'

type Colour = readonly [red: number, green: number, blue: number]

interface Sample {
  width: number
  height: number
  /**
   * The gradient's colours at the top and at the bottom. Without it only the disc is drawn, on a transparent
   * background.
   */
  sky?: readonly [Colour, Colour]
  disc: Colour
}

/** A PNG picture in base64: a disc in front of a gradient. */
export const samplePng = ({ width, height, sky, disc }: Sample): string => {
  const png = new PNG({ width, height })
  const radius = Math.min(width, height) * 0.32
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const share = y / height
      const behind = sky?.[0].map((from, part) => from + ((sky[1][part] ?? 0) - from) * share)
      const inDisc = Math.hypot(x - width / 2, y - height / 2) < radius
      const colour = inDisc ? disc : (behind ?? disc)
      png.data.set([...colour, inDisc || sky ? 255 : 0], (y * width + x) * 4)
    }
  return PNG.sync.write(png).toString('base64')
}
