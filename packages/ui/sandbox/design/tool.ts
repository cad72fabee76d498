/** What the pointer does in one mode. A tool lives as long as its mode, and is drawn again after every call. */
export interface Tool {
  draw(): void
  press(event: PointerEvent): void
  move(event: PointerEvent): void
  release(event: PointerEvent): void
  click(event: MouseEvent): void
  doubleClick(event: MouseEvent): void
  /** The pointer has left the page. */
  leave(): void
  /** Ends the gesture without a message. */
  cancel(): void
}
