import type { LocalDevice } from '@pelmoria/contract'
import type { Gpu } from './probe-gpu'
import { PLATFORM_COPY } from './texts'

const GIB = 2 ** 30
/** Expected size of the runtime on disk. */
export const ENV_BYTES: Record<LocalDevice, number> = { cuda: 7 * GIB, mps: 1.5 * GIB, cpu: 1.5 * GIB }

/** With less memory, some models run slowly. */
const ENOUGH_VRAM_GB = 12
const ENOUGH_MAC_GB = 24
/** Version of the kernel of macOS 14. */
const OLDEST_DARWIN = 23
/** The lowest compute capability of a GPU for the "cu130" variant. */
const CU130_CAPABILITY = 7.5

/** uv's names for the variants of PyTorch. */
export type TorchBackend = 'cu130' | 'cu126' | 'cpu'

export interface Host {
  platform: NodeJS.Platform
  arch: string
  osRelease: string
  totalMemGb: number
}

export interface InstallTarget {
  ok: true
  device: LocalDevice
  /** The PyTorch variant. Undefined on macOS, which has only one. */
  torchBackend?: TorchBackend
  gpu: string | null
  vramGb: number | null
  warnings: string[]
}

/** The runtime for this PC, or the reason why there is none. */
export const pickTarget = (host: Host, gpu: Gpu): InstallTarget | { ok: false; reason: string } => {
  const { platform, arch } = host
  if (platform === 'darwin') return macTarget(host)
  if (platform !== 'win32' && platform !== 'linux') return { ok: false, reason: PLATFORM_COPY.os(platform) }
  if (arch !== 'x64') return { ok: false, reason: PLATFORM_COPY.arch(arch) }
  const onCpu = { ok: true, device: 'cpu', torchBackend: 'cpu' } as const
  if (gpu.kind !== 'nvidia') return { ...onCpu, gpu: null, vramGb: null, warnings: [PLATFORM_COPY.cpuSlow] }

  const { name, vramGb, cuda, computeCap } = gpu
  const [major = 0, minor = 0] = (cuda ?? '').split('.').map(Number)
  const cudaVersion = major * 100 + minor
  const found = { gpu: name, vramGb }
  if (cudaVersion < 1206) return { ...onCpu, ...found, warnings: [PLATFORM_COPY.oldDriver(cuda ?? '?')] }
  const newest = cudaVersion >= 1300 && (computeCap ?? CU130_CAPABILITY) >= CU130_CAPABILITY
  return {
    ok: true,
    device: 'cuda',
    torchBackend: newest ? 'cu130' : 'cu126',
    ...found,
    warnings: vramGb < ENOUGH_VRAM_GB ? [PLATFORM_COPY.smallVram(vramGb)] : [],
  }
}

const macTarget = ({ arch, osRelease, totalMemGb }: Host): ReturnType<typeof pickTarget> => {
  if (arch !== 'arm64') return { ok: false, reason: PLATFORM_COPY.intelMac }
  if (Number.parseInt(osRelease, 10) < OLDEST_DARWIN) return { ok: false, reason: PLATFORM_COPY.oldMac }
  const vramGb = Math.round(totalMemGb)
  return {
    ok: true,
    device: 'mps',
    gpu: 'Apple Silicon (통합 메모리)',
    vramGb,
    warnings: vramGb < ENOUGH_MAC_GB ? [PLATFORM_COPY.smallMac(vramGb)] : [],
  }
}
