import { MAX_PIXELS, type Raster } from './raster'
import { PICTURE_COPY } from './texts'

/** Scales to half the size: each pixel is the mean of four. An odd last column or row is dropped. */
export const halve = ({ width, height, data }: Raster): Raster => {
  const half: Raster = { width: width >> 1, height: height >> 1, data: new Uint8Array(0) }
  half.data = new Uint8Array(half.width * half.height * 4)
  const row = width * 4
  let to = 0
  for (let y = 0; y < half.height; y++) {
    let from = y * 2 * row
    for (let x = 0; x < half.width; x++) {
      for (let channel = 0; channel < 4; channel++, from++, to++) {
        const sum = data[from]! + data[from + 4]! + data[from + row]! + data[from + row + 4]!
        half.data[to] = (sum + 2) >> 2
      }
      from += 4
    }
  }
  return half
}

/** The two source positions around each output position, and the weight of the second. */
const taps = (from: number, to: number) => {
  const first = new Uint32Array(to)
  const second = new Uint32Array(to)
  const share = new Float64Array(to)
  for (let i = 0; i < to; i++) {
    const at = Math.max(0, ((i + 0.5) * from) / to - 0.5)
    const whole = Math.min(from - 1, Math.floor(at))
    first[i] = whole
    second[i] = Math.min(from - 1, whole + 1)
    share[i] = at - whole
  }
  return { first, second, share }
}

const bilinear = ({ width, height, data }: Raster, toWidth: number, toHeight: number): Raster => {
  const result = new Uint8Array(toWidth * toHeight * 4)
  const across = taps(width, toWidth)
  const down = taps(height, toHeight)
  let to = 0
  for (let y = 0; y < toHeight; y++) {
    const upper = down.first[y]! * width
    const lower = down.second[y]! * width
    const wy = down.share[y]!
    for (let x = 0; x < toWidth; x++) {
      const left = across.first[x]!
      const right = across.second[x]!
      const wx = across.share[x]!
      let a = (upper + left) * 4
      let b = (upper + right) * 4
      let d = (lower + left) * 4
      let e = (lower + right) * 4
      for (let channel = 0; channel < 4; channel++) {
        const above = data[a++]! * (1 - wx) + data[b++]! * wx
        const below = data[d++]! * (1 - wx) + data[e++]! * wx
        result[to++] = above * (1 - wy) + below * wy + 0.5
      }
    }
  }
  return { width: toWidth, height: toHeight, data: result }
}

/** Throws for a size that is too large or empty. */
export const checkSize = (width: number, height: number): void => {
  if (!(width >= 1 && height >= 1 && width * height <= MAX_PIXELS)) throw new Error(PICTURE_COPY.badSize)
}

/**
 * Halves the picture as often as possible and then interpolates once. It mixes in the colours of transparent pixels, so
 * use `lanczosResize` for pictures with transparency. Returns the same picture if the size fits.
 */
export const resize = (raster: Raster, width: number, height: number): Raster => {
  checkSize(width, height)
  let current = raster
  while (current.width >= 2 * width && current.height >= 2 * height) current = halve(current)
  return current.width === width && current.height === height ? current : bilinear(current, width, height)
}

export const crop = (raster: Raster, x: number, y: number, width: number, height: number): Raster => {
  const inside = x >= 0 && y >= 0 && width >= 1 && height >= 1
  if (!(inside && x + width <= raster.width && y + height <= raster.height))
    throw new Error(PICTURE_COPY.outside(raster.width, raster.height))
  const data = new Uint8Array(width * height * 4)
  for (let row = 0; row < height; row++) {
    const start = ((y + row) * raster.width + x) * 4
    data.set(raster.data.subarray(start, start + width * 4), row * width * 4)
  }
  return { width, height, data }
}

/** Scales a size down so that its longer side is at most `side`. */
export const fit = (
  { width, height }: Pick<Raster, 'width' | 'height'>,
  side: number,
): Pick<Raster, 'width' | 'height'> => {
  const scale = Math.min(1, side / Math.max(width, height))
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  }
}
