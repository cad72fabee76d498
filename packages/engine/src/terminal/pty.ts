/** A program on a pseudo-terminal. */
export interface Pty {
  readonly pid: number
  /** The process group that gets the typed keys. 0 when that is not known, as always on Windows. */
  readonly foreground: number
  /** The name of the program in that group. Empty when it is not known. */
  readonly program: string
  /** The system keeps typed keys until their Return, as nobody reads them one by one. Never known on Windows. */
  readonly gathersLines: boolean
  onData(listener: (data: string) => void): void
  onExit(listener: (end: { exitCode?: number }) => void): void
  write(data: string): void
  resize(cols: number, rows: number): void
  /** Stops reading output, so that the program waits as it does for a slow screen. */
  pause(): void
  resume(): void
  /** Hangs up, or sends the signal. Never fails. */
  kill(signal?: 'SIGKILL'): void
}

export type SpawnPty = (
  program: string,
  args: string[],
  options: { cwd: string; cols: number; rows: number; env: Record<string, string> },
) => Promise<Pty>
