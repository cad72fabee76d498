import { PYPI } from '../../python-env'

/** A Python package that holds an ffmpeg program for one platform. */
export interface FfmpegBuild {
  url: string
  /** Of the whole file, in hexadecimal. */
  sha256: string
  bytes: number
}

/** The index leads from here to the host of its files. */
const packageFile = (file: string): string => new URL(`/packages/${file}`, PYPI).href

/** imageio-ffmpeg 0.7.0, by platform and processor. */
export const FFMPEG_BUILDS: Readonly<Record<string, FfmpegBuild>> = {
  'darwin-arm64': {
    url: packageFile(
      '24/d3/be06b86c75acc49113aaf869b8c3d1e721ee01e1d1d7fa12cfc7d9708ea3/imageio_ffmpeg-0.7.0-py3-none-macosx_11_0_arm64.whl',
    ),
    sha256: '5cb5c37d3c19aa8e7cd95b9f4833e6a3d9fd33e4b1d126a42995b14aef9fef02',
    bytes: 21_114_068,
  },
  'darwin-x64': {
    url: packageFile(
      'f1/ef/e006996ba8735c1605b05fc931b7b49297cbdf11603259701bd0d62e17e1/imageio_ffmpeg-0.7.0-py3-none-macosx_10_9_intel.macosx_10_9_x86_64.whl',
    ),
    sha256: 'fafa399433b571e8963471487cd7a7bb3ee7b532af42e6342145add6379f479b',
    bytes: 24_933_149,
  },
  'win32-x64': {
    url: packageFile(
      'e5/55/1d50cdd78d862a30c2ce44f01cea387f77b364b21fa2fecf1590258b215b/imageio_ffmpeg-0.7.0-py3-none-win_amd64.whl',
    ),
    sha256: '7a22b45f60321d4172bdf2bc61f716bce4c81b85727bd59c7c7e371055a6a440',
    bytes: 31_247_004,
  },
  'linux-x64': {
    url: packageFile(
      '04/96/15fe7ef562f7494c358cbd9b521d2da82d7a331b5513703756166478bd5f/imageio_ffmpeg-0.7.0-py3-none-manylinux2014_x86_64.whl',
    ),
    sha256: '4e1f36bef7bedd4bc5dc25f60a8345d88f57133fa1e754f09b411ac61b854408',
    bytes: 29_498_414,
  },
  'linux-arm64': {
    url: packageFile(
      '9c/68/5c7eac9733c0a35b46f939df7079bbf72463dc347d4ff51fbad138d15ba9/imageio_ffmpeg-0.7.0-py3-none-manylinux2014_aarch64.whl',
    ),
    sha256: '588a23c6a1c55a7cb51febfe97d3ef8dd5e7fa0ef7e14c7da8828e2886bdd3a3',
    bytes: 25_632_882,
  },
}
