import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { networkTroubleIn } from '../../core'
import { defaultStepRun, defaultUv, type StepRun } from '../../python-env'
import { FFMPEG_PACKAGE, type FfmpegBuild } from './builds'
import { FFMPEG_COPY } from './texts'

export interface PackageTools {
  uv?(): Promise<string | null>
  run?: StepRun
}

/** Has uv download the package into an empty folder, from the person's package index. Returns the file. */
export const fetchPackage = async (
  { platform }: FfmpegBuild,
  folder: string,
  signal: AbortSignal,
  { uv = defaultUv, run = defaultStepRun() }: PackageTools = {},
): Promise<string> => {
  const cmd = await uv()
  if (!cmd) throw new Error(FFMPEG_COPY.noUv)
  const files = path.join(folder, 'files')
  const lines: string[] = []
  const { code } = await run(
    {
      label: '',
      cmd,
      args: [
        ...['tool', 'run', '--no-config', 'pip', 'download', '--no-deps', '--only-binary', ':all:'],
        ...['--platform', platform, '--dest', files, FFMPEG_PACKAGE],
      ],
      // uv keeps all its files in this folder, so that they are deleted with it.
      env: {
        UV_PYTHON_INSTALL_DIR: path.join(folder, 'python'),
        UV_CACHE_DIR: path.join(folder, 'cache'),
        UV_PYTHON_DOWNLOADS: 'automatic',
      },
    },
    {
      signal,
      onLine: (line) => void lines.push(line),
    },
  )
  const [file] = code === 0 ? await readdir(files) : []
  if (!file) throw new Error(FFMPEG_COPY.notFetched(networkTroubleIn(lines.join('\n')) ?? lines.at(-1) ?? ''))
  return path.join(files, file)
}
