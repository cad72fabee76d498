/** Operations on windows that the operating system offers and the browser does not. */
export interface WindowSystem {
  /** The visible windows; undefined if the system has no list of them. */
  list(): Promise<SystemWindow[] | undefined>
  /** Hides the window and removes it from the task bar. Its page goes on running. */
  hide(id: number): Promise<void>
  /** Shows the window in front, with the focus. */
  show(id: number): Promise<void>
  /**
   * Shows the window without the focus. A floating one is above all others, on every workspace and not in the task bar.
   */
  showInactive(id: number, floating: boolean): Promise<void>
  /** The pointer's position in physical pixels. */
  pointer(): Promise<{ x: number; y: number }>
}

export interface SystemWindow {
  id: number
  process: number
  title: string
}
