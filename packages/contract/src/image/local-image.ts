export type LocalDevice = 'cuda' | 'mps' | 'cpu'
export type LocalWorkerState = 'stopped' | 'starting' | 'ready' | 'busy'

export interface LocalModelState {
  state: 'missing' | 'downloading' | 'ready'
  /** The downloaded share, from 0 to 1; null when nothing downloads. */
  progress: number | null
  error: string | null
}

export interface LocalModelView extends LocalModelState {
  id: string
  label: string
  bytes: number
  vramGb: number
  license: string
  licenseUrl: string
  licenseNote: string
  /** The model hub gives out its files only with the person's access token. */
  gated: boolean
}

/** Image generation on this PC. */
export interface LocalImageStatus {
  supported: boolean
  /** Why it is not supported. */
  reason?: string
  device: LocalDevice | null
  gpu: string | null
  vramGb: number | null
  warnings: string[]
  /** The installer program uv is available. */
  uv: boolean
  root: string
  modelsRoot: string
  freeBytes: number | null
  /** Expected disk size of the runtime. */
  envBytes: number
  installed: { device: LocalDevice; torch: string; at: number } | null
  /** Something can be removed, including the leftovers of a cancelled install or a removed runtime. */
  removable: boolean
  phase: 'idle' | 'installing' | 'uninstalling'
  step: string | null
  log: string[]
  error: string | null
  worker: LocalWorkerState
  /** An access token of the model hub is stored. */
  token: boolean
  models: LocalModelView[]
}
