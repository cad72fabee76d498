import { runProcess } from '../../process'

const PROBE_MS = 15_000
const FORMAT = '--format=csv,noheader,nounits'

export interface NvidiaGpu {
  kind: 'nvidia'
  name: string
  vramGb: number
  driver: string
  computeCap: number | null
  /** The highest CUDA version that the driver supports, such as "13.0". */
  cuda: string | null
}

export type Gpu = NvidiaGpu | { kind: 'apple' } | { kind: 'none' }

/** Output of the driver's command-line program. Empty when it is missing, fails or hangs. */
const nvidiaSmi = async (...args: string[]): Promise<string> => {
  const answer = await runProcess('nvidia-smi', args, { timeout: PROBE_MS }).catch(() => null)
  return answer?.code === 0 ? answer.stdout : ''
}

export const defaultProbe = async (platform: NodeJS.Platform): Promise<Gpu> => {
  if (platform === 'darwin') return { kind: 'apple' }
  if (platform !== 'win32' && platform !== 'linux') return { kind: 'none' }
  const query = '--query-gpu=name,memory.total,driver_version'
  // Old drivers do not know the field "compute_cap".
  const gpus = (await nvidiaSmi(`${query},compute_cap`, FORMAT)) || (await nvidiaSmi(query, FORMAT))
  return gpus ? parseNvidiaSmi(gpus, await nvidiaSmi()) : { kind: 'none' }
}

/** Returns the GPU with the most memory. `banner` is the program's output without arguments. */
export const parseNvidiaSmi = (query: string, banner: string): Gpu => {
  const [, cuda = null] = /CUDA Version:\s*(\d+\.\d+)/.exec(banner) ?? []
  const gpus = query.split(/\r?\n/).flatMap((line): NvidiaGpu[] => {
    const [name, memory, driver, computeCap] = line.split(',').map((cell) => cell.trim())
    const mib = Number(memory || Number.NaN)
    if (!name || driver === undefined || !Number.isFinite(mib)) return []
    const capability = Number(computeCap || Number.NaN)
    return [
      {
        kind: 'nvidia',
        name,
        vramGb: Math.round((mib / 1024) * 10) / 10,
        driver,
        computeCap: Number.isFinite(capability) ? capability : null,
        cuda,
      },
    ]
  })
  const most = Math.max(...gpus.map(({ vramGb }) => vramGb))
  return gpus.find(({ vramGb }) => vramGb === most) ?? { kind: 'none' }
}
