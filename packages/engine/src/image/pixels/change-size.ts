import { lanczosResize } from './lanczos-resize'
import type { Raster } from './raster'
import { checkSize, crop, resize } from './resize'

/** At least one side. A missing one is calculated from the picture's shape. */
export interface NewSize {
  width?: number
  height?: number
  /** With both sides given: "fit" inside them (the default), "fill" them and crop the rest, or "stretch". */
  mode?: 'fit' | 'fill' | 'stretch'
}

/** An area in pixels, or the largest centred area with an aspect ratio such as "16:9". */
export type CropArea = { aspect: string } | { x: number; y: number; width: number; height: number }

export const isOpaque = ({ data }: Raster): boolean => {
  for (let i = 3; i < data.length; i += 4) if (data[i] !== 255) return false
  return true
}

/** Pictures with transparency use the slower method: the quick one mixes in hidden colours and leaves a dark edge. */
const scale = (raster: Raster, width: number, height: number): Raster => {
  checkSize(width, height)
  const done = raster.width === width && raster.height === height
  return done || isOpaque(raster) ? resize(raster, width, height) : lanczosResize(raster, width, height)
}

export const changeSize = (raster: Raster, { width, height, mode = 'fit' }: NewSize): Raster => {
  const wide = width ?? Math.round((raster.width * (height ?? 0)) / raster.height)
  const high = height ?? Math.round((raster.height * wide) / raster.width)
  if (mode === 'stretch' || width === undefined || height === undefined) return scale(raster, wide, high)
  const [across, down] = [wide / raster.width, high / raster.height]
  const factor = mode === 'fill' ? Math.max(across, down) : Math.min(across, down)
  const [scaledWidth, scaledHeight] = [Math.round(raster.width * factor), Math.round(raster.height * factor)]
  if (mode === 'fit') return scale(raster, Math.max(1, scaledWidth), Math.max(1, scaledHeight))
  return cropMiddle(scale(raster, Math.max(wide, scaledWidth), Math.max(high, scaledHeight)), wide, high)
}

const cropMiddle = (raster: Raster, width: number, height: number): Raster =>
  crop(
    raster,
    Math.floor((raster.width - width) / 2),
    Math.floor((raster.height - height) / 2),
    Math.max(1, width),
    Math.max(1, height),
  )

export const cropTo = (raster: Raster, area: CropArea): Raster => {
  if (!('aspect' in area)) return crop(raster, area.x, area.y, area.width, area.height)
  const [across = 1, down = 1] = area.aspect.split(':').map(Number)
  const width = Math.min(raster.width, Math.floor((raster.height * across) / down))
  return cropMiddle(raster, width, Math.min(raster.height, Math.floor((width * down) / across)))
}
