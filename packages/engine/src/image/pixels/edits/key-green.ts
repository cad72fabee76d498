import { clamp01 } from '../clamp'
import type { Raster } from '../raster'

/** Makes a green screen transparent and removes green reflections from the subject. */
export const keyGreen = ({ width, height, data: source }: Raster): Raster => {
  const data = new Uint8Array(source)
  for (let at = 0; at < data.length; at += 4) {
    const strongest = Math.max(data[at]!, data[at + 2]!)
    const green = data[at + 1]! - strongest
    if (green <= 0) continue
    data[at + 1] = strongest
    data[at + 3] = data[at + 3]! * clamp01(1 - (green - 60) / 90) + 0.5
  }
  return { width, height, data }
}
