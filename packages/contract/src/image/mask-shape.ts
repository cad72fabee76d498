/** As fractions of the picture's width and height. */
export type SharePoint = [x: number, y: number]

/**
 * A shape that a "mask" node selects. The person or the AI draws them in order. All measures are fractions of the
 * picture.
 */
export type MaskShape = (
  | { type: 'rect' | 'ellipse'; x: number; y: number; w: number; h: number }
  | { type: 'polygon'; points: SharePoint[] }
  /** A round brush; `width` is its diameter as a fraction of the picture's shorter side. */
  | { type: 'stroke'; points: SharePoint[]; width: number }
) & {
  /** Subtracts from the shapes before it. */
  erase?: boolean
}
