/** A Python package that holds an ffmpeg program for one platform. */
export interface FfmpegBuild {
  /** Address of the file. Without it, uv downloads the package for the platform. */
  url?: string
  /** The platform, as Python packages name it. */
  platform: string
  /** SHA-256 of the whole file, in hexadecimal. */
  sha256: string
  bytes: number
}

export const FFMPEG_PACKAGE = 'imageio-ffmpeg==0.7.0'

/** By platform and processor. */
export const FFMPEG_BUILDS: Readonly<Record<string, FfmpegBuild>> = {
  'darwin-arm64': {
    platform: 'macosx_11_0_arm64',
    sha256: '5cb5c37d3c19aa8e7cd95b9f4833e6a3d9fd33e4b1d126a42995b14aef9fef02',
    bytes: 21_114_068,
  },
  'darwin-x64': {
    platform: 'macosx_10_9_x86_64',
    sha256: 'fafa399433b571e8963471487cd7a7bb3ee7b532af42e6342145add6379f479b',
    bytes: 24_933_149,
  },
  'win32-x64': {
    platform: 'win_amd64',
    sha256: '7a22b45f60321d4172bdf2bc61f716bce4c81b85727bd59c7c7e371055a6a440',
    bytes: 31_247_004,
  },
  'linux-x64': {
    platform: 'manylinux2014_x86_64',
    sha256: '4e1f36bef7bedd4bc5dc25f60a8345d88f57133fa1e754f09b411ac61b854408',
    bytes: 29_498_414,
  },
  'linux-arm64': {
    platform: 'manylinux2014_aarch64',
    sha256: '588a23c6a1c55a7cb51febfe97d3ef8dd5e7fa0ef7e14c7da8828e2886bdd3a3',
    bytes: 25_632_882,
  },
}
