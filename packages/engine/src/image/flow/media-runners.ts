/** Runs one ffmpeg program. It never rejects; `code` is null when a signal ended the program or it could not start. */
export interface FfmpegRunner {
  path: string
  run(
    args: readonly string[],
    options: { signal: AbortSignal; onStdout?(text: string): void },
  ): Promise<{
    code: number | null
    /** The last part of both output streams. */
    stderr: string
  }>
}

/** Runs the Blender program at `path`. `run` never rejects. */
export interface BlenderRunner {
  path: string
  /** The Python file that renders a job. */
  renderScript: string
  run(
    args: readonly string[],
    options: { cwd: string; env: NodeJS.ProcessEnv; signal: AbortSignal; timeout: number },
  ): Promise<{ code: number | null; output: string; timedOut: boolean }>
  version(): Promise<string | null>
}
