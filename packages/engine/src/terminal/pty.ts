/** A program on a pseudo-terminal. */
export interface Pty {
  readonly pid: number
  /** The process group in the foreground, which receives the typed keys. 0 when it is unknown, as always on Windows. */
  readonly foreground: number
  /** The name of the program in the foreground. Empty when it is unknown. */
  readonly program: string
  /** Whether the terminal is in line mode: the system buffers typed keys until Return. Always false on Windows. */
  readonly inLineMode: boolean
  onData(listener: (data: string) => void): void
  onExit(listener: (end: { exitCode?: number }) => void): void
  write(data: string): void
  resize(cols: number, rows: number): void
  /** Stops reading output, so that the program has to wait. */
  pause(): void
  resume(): void
  /** Sends the hang-up signal, or the given one. Never throws. */
  kill(signal?: 'SIGKILL'): void
}

export type SpawnPty = (
  program: string,
  args: string[],
  options: { cwd: string; cols: number; rows: number; env: Record<string, string> },
) => Promise<Pty>
