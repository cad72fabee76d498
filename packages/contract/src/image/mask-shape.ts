/** In shares of the picture's width and height. */
export type SharePoint = [x: number, y: number]

/** What a "mask" node selects, drawn in order by the person or the AI. All measures are shares of the picture. */
export type MaskShape = (
  | { type: 'rect' | 'ellipse'; x: number; y: number; w: number; h: number }
  | { type: 'polygon'; points: SharePoint[] }
  /** A round brush; `width` is its diameter as a share of the picture's shorter side. */
  | { type: 'stroke'; points: SharePoint[]; width: number }
) & {
  /** Takes away from the shapes drawn before. */
  erase?: boolean
}
