import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

/** Starts a program. Tests replace it. */
export type Start = (program: string, args: readonly string[], options: SpawnOptions) => ChildProcess

/** Starts a program directly, never through a shell and without a console window. */
export const spawnProcess = (
  program: string,
  args: readonly string[],
  options: SpawnOptions = {},
  start: Start = spawn,
): ChildProcess => start(program, args, { ...options, windowsHide: true, shell: false })
