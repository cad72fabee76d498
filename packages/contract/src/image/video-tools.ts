export interface FfmpegStatus {
  /** The path of the program in use; null without one. */
  path: string | null
  source: 'installed' | 'system' | null
  version: string | null
  /** A build for this PC can be downloaded. */
  installable: boolean
  phase: 'idle' | 'installing'
  error: string | null
  /** Download size of the build for this PC. */
  bytes: number | null
}

export interface BlenderStatus {
  path: string | null
  version: string | null
}
