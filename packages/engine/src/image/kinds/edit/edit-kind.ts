import type { InputPort } from '../../flow/node-kind'
import { onePerInput } from '../makes'
import { always } from '../params'

export const picturesPort: InputPort = { type: 'image', multi: true, required: always }

/** Defaults of the kinds that edit pictures on this PC. */
export const FREE_EDIT = {
  inputs: { image: picturesPort },
  output: 'image',
  where: 'local',
  paid: false,
  cached: true,
  makes: onePerInput,
} as const

/** Defaults of the kinds that edit pictures with a model. */
export const MODEL_EDIT = { ...FREE_EDIT, where: 'cloud', paid: true } as const
