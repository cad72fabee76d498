/** The input ports of a "composite" node for pictures that lie above the base, bottom layer first. */
export const LAYER_PORTS = [
  'layer1',
  'layer2',
  'layer3',
  'layer4',
  'layer5',
  'layer6',
  'layer7',
  'layer8',
] as const
export type LayerPort = (typeof LAYER_PORTS)[number]

/** Where a picture lies on a canvas, as fractions of the canvas. */
export interface LayerPlacement {
  /** The centre; 0.5 when absent. */
  x?: number
  y?: number
  /** The layer's width as a fraction of the canvas width. Missing: it fits inside without being enlarged. */
  scale?: number
  opacity?: number
}

export interface Size {
  width: number
  height: number
}

export interface Box extends Size {
  x: number
  y: number
}

/** The box of a layer in canvas pixels. */
export const placeLayer = (canvas: Size, layer: Size, { x = 0.5, y = 0.5, scale }: LayerPlacement): Box => {
  const fittingShare = Math.min(
    1,
    (canvas.height * layer.width) / (layer.height * canvas.width),
    layer.width / canvas.width,
  )
  const widthShare = Number.isFinite(scale) ? (scale as number) : fittingShare
  const width = Math.max(1, Math.round(canvas.width * widthShare))
  const height = Math.max(1, Math.round((width * layer.height) / layer.width))
  return {
    x: Math.round(x * canvas.width - width / 2),
    y: Math.round(y * canvas.height - height / 2),
    width,
    height,
  }
}
