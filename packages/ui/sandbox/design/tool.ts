/** The pointer's behaviour in one mode. Each mode has a new tool, which is redrawn after every call. */
export interface Tool {
  draw(): void
  press(event: PointerEvent): void
  move(event: PointerEvent): void
  release(event: PointerEvent): void
  click(event: MouseEvent): void
  doubleClick(event: MouseEvent): void
  /** The pointer left the page. */
  leave(): void
  /** Ends the drag without sending its result. */
  cancel(): void
}
