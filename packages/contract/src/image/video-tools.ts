export interface FfmpegStatus {
  /** The program that would be used now. */
  path: string | null
  source: 'installed' | 'system' | null
  version: string | null
  /** There is a build for this PC. */
  installable: boolean
  phase: 'idle' | 'installing'
  error: string | null
  /** Size of that build's download. */
  bytes: number | null
}

export interface BlenderStatus {
  path: string | null
  version: string | null
}
