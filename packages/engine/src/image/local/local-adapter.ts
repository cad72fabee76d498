import type { ParamSpec } from '@pelmoria/contract'
import type { MediaBytes } from '../flow/media-bytes'
import type { ModelAdapter, ModelRequest } from '../flow/model-adapter'
import { LOCAL_MODELS, type LocalModel } from './catalog'
import { WORKER_COPY } from './texts'

/** Makes pictures on this PC. */
export interface LocalRuntime {
  generate(model: LocalModel, request: ModelRequest, signal: AbortSignal): Promise<MediaBytes[]>
}

const localParams = ({ sizes, steps, maxSteps }: LocalModel): Record<string, ParamSpec> => ({
  size: { type: 'enum', values: sizes, default: String(sizes[0]) },
  steps: { type: 'int', min: 1, max: maxSteps, default: steps },
  seed: { type: 'int', min: 0, max: 2_147_483_647, default: 0 },
  n: { type: 'int', min: 1, max: 4, default: 1 },
})

/** Adapter for a local model. Without a runtime its calls fail. */
export const localAdapter = (
  model: LocalModel,
  runtime?: LocalRuntime,
  note: string = model.note,
): ModelAdapter => ({
  id: model.id,
  provider: 'local',
  where: 'local',
  label: model.label,
  note,
  edits: false,
  maxInputImages: 0,
  params: localParams(model),
  estimate: () => 0,
  async call(request, { signal }) {
    if (!runtime) throw new Error(WORKER_COPY.notInstalled)
    return { images: await runtime.generate(model, request, signal), costUsd: 0 }
  },
})

/** The local models that graphs may name on every PC, installed or not. */
export const LOCAL_KNOWN: readonly ModelAdapter[] = LOCAL_MODELS.map((model) => localAdapter(model))
