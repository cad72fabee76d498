import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { availableMemory } from '../../agents'
import type { FfmpegRunner } from '../../image'
import { TIMELINE_COPY } from '../texts'
import type { RenderGraph } from './film-graph'

const WINDOWS_COMMAND_MAX = 32_000
const OLD_OPTION = '-filter_complex_script'
const NEW_OPTION = '-/filter_complex'

/** With more inputs than this, each gets one thread, since every thread of a decoder holds its own pictures. */
const MANY_INPUTS = 10
/** The memory that ffmpeg needs apart from its inputs. */
const BASE_BYTES = 300e6

export interface RunGraphOptions {
  signal: AbortSignal
  platform?: NodeJS.Platform
  freeMemory?(): number
  onStdout?(text: string): void
}

/** The length of the command line on Windows, with two quotes and a space for each part. */
export const commandLength = (program: string, args: readonly string[]): number =>
  [program, ...args].reduce((length, part) => length + part.length + 3, 0)

/** Whether the memory is enough for all inputs. A graph with few pictures is always tried. */
export const fitsMemory = ({ inputs }: RenderGraph, bytes: number): boolean => {
  const pictures = inputs.filter(({ memory }) => memory > 0)
  const needed = pictures.reduce((sum, { memory }) => sum + memory, BASE_BYTES)
  return pictures.length <= MANY_INPUTS || needed <= bytes
}

/** Runs ffmpeg with the filters in a file in `dir`, since the length of a command line is limited. */
export const runWithGraph = async (
  ffmpeg: FfmpegRunner,
  render: RenderGraph,
  { dir, more = '', output }: { dir: string; more?: string; output: readonly string[] },
  { signal, platform = process.platform, freeMemory = availableMemory, onStdout }: RunGraphOptions,
): Promise<{ code: number | null; stderr: string }> => {
  const hasManyInputs = render.inputs.length > MANY_INPUTS
  const file = path.join(dir, 'graph.txt')
  const inputs = render.inputs.flatMap((input) => [
    ...(hasManyInputs ? ['-threads', '1'] : []),
    ...input.options,
    '-i',
    input.path,
  ])
  const argsWith = (option: string): string[] => [
    ...['-hide_banner', '-loglevel', 'error', '-y'],
    ...(hasManyInputs ? ['-filter_complex_threads', '1'] : []),
    ...inputs,
    ...[option, file],
    ...output,
  ]
  const tooLong =
    platform === 'win32' && commandLength(ffmpeg.path, argsWith(OLD_OPTION)) > WINDOWS_COMMAND_MAX
  if (tooLong || !fitsMemory(render, freeMemory())) throw new Error(TIMELINE_COPY.tooManyClips)

  await writeFile(file, render.graph + more)
  const run = await ffmpeg.run(argsWith(NEW_OPTION), { signal, onStdout })
  const isOld = run.code !== 0 && run.stderr.includes(`Unrecognized option '/filter_complex'`)
  return isOld && !signal.aborted ? ffmpeg.run(argsWith(OLD_OPTION), { signal, onStdout }) : run
}
