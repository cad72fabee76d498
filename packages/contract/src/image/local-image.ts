export type LocalDevice = 'cuda' | 'mps' | 'cpu'
export type LocalWorkerState = 'stopped' | 'starting' | 'ready' | 'busy'

export interface LocalModelState {
  state: 'missing' | 'downloading' | 'ready'
  /** The part that has arrived, while it downloads. */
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
  /** Its files come only with the person's token. */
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
  /** The installer's own program is there. */
  uv: boolean
  root: string
  modelsRoot: string
  freeBytes: number | null
  /** Expected size of the runtime. */
  envBytes: number
  installed: { device: LocalDevice; torch: string; at: number } | null
  /** There is something to remove: also what a broken-off install or a removed runtime has left. */
  removable: boolean
  phase: 'idle' | 'installing' | 'uninstalling'
  step: string | null
  log: string[]
  error: string | null
  worker: LocalWorkerState
  /** A token of the model hub is kept. */
  token: boolean
  models: LocalModelView[]
}
