/** A rectangle in device-independent pixels. */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
