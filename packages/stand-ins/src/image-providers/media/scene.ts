import { createHash } from 'node:crypto'
import { writePng } from '../../png'

type Colour = [red: number, green: number, blue: number]

const SUN: Colour = [255, 246, 222]

const colour = (hue: number, light: number): Colour => {
  const channel = (turn: number) => Math.round(light + 48 * Math.cos(2 * Math.PI * (hue - turn)))
  return [channel(0), channel(1 / 3), channel(2 / 3)]
}

/** Draws a sun over hills. The prompt determines colours and shapes. */
export const drawScene = (prompt: string, width: number, height: number): Buffer => {
  const [hue = 0, sunX = 0, sunY = 0, phase = 0] = [...createHash('sha256').update(prompt).digest()].map(
    (byte) => byte / 256,
  )
  const sun = { x: width * (0.2 + 0.6 * sunX), y: height * (0.2 + 0.3 * sunY), radius: height * 0.12 }
  const hill = (top: number, waves: number) =>
    Float64Array.from({ length: width }, (_, x) =>
      Math.round(height * (top + 0.07 * Math.sin((waves * x) / width + 2 * Math.PI * phase))),
    )
  const [far, near] = [hill(0.6, 5), hill(0.78, 8)]
  const [farColour, nearColour] = [colour(hue + 0.08, 105), colour(hue + 0.12, 58)]

  return writePng(width, height, (row, y) => {
    const air = colour(hue + (0.15 * y) / height, 150 + (55 * y) / height)
    const halfSun = Math.sqrt(Math.max(0, sun.radius ** 2 - (y - sun.y) ** 2))
    for (let x = 0; x < width; x++) {
      let [red, green, blue] = Math.abs(x - sun.x) < halfSun ? SUN : air
      if (y >= (near[x] ?? 0)) [red, green, blue] = nearColour
      else if (y >= (far[x] ?? 0)) [red, green, blue] = farColour
      row[3 * x] = red
      row[3 * x + 1] = green
      row[3 * x + 2] = blue
    }
  })
}
