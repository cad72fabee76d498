/** What the browser cannot do to its windows, and the operating system can. */
export interface WindowSystem {
  /** The windows on the screen; undefined where the system keeps no list. */
  list(): Promise<SystemWindow[] | undefined>
  /** Off the screen and out of the task bar, while its page goes on as before. */
  hide(id: number): Promise<void>
  /** Back on the screen, in front and with the focus. */
  show(id: number): Promise<void>
  /** Back on the screen without the focus. Floating: above all others, on every workspace and not in the task bar. */
  showInactive(id: number, floating: boolean): Promise<void>
  /** In real pixels. */
  pointer(): Promise<{ x: number; y: number }>
}

export interface SystemWindow {
  id: number
  process: number
  title: string
}
