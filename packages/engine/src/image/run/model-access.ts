import type { CreditMeter } from '../flow/credit-meter'
import type { ModelAdapter } from '../flow/model-adapter'
import { CREDIT_KEY } from '../keys/credit-meter'
import { byokOnly, needsKey } from '../keys/payment'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** What a node on this PC needs to call its model. */
export interface ModelAccess {
  model?: ModelAdapter
  key: string
  /** Creates the meter of one call when credits pay. */
  meter?: () => CreditMeter
}

/**
 * Returns a node's model with what pays for it: credits or the person's key. Throws when the model or the key is
 * missing.
 */
export const modelAccess = ({ options, pc, node, kind }: Execution): ModelAccess => {
  if (!kind.paid) return { key: '' }
  const id = node.model ?? ''
  const model = pc.models.find((one) => one.id === id)
  if (!model) throw new Error(id.startsWith('local/') ? RUN_COPY.noWorker : RUN_COPY.noModel(id))
  if (!needsKey(model)) return { model, key: '' }
  const meter = byokOnly(model) || !options.credited.has(model.provider) ? undefined : pc.meter
  if (meter) return { model, key: CREDIT_KEY, meter }
  const key = pc.keyFor(model.provider)
  if (!key) throw new Error(RUN_COPY.noKey(model.provider))
  return { model, key }
}
