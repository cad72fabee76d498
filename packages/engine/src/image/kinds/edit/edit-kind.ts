import type { InputPort } from '../../flow/node-kind'
import { onePerInput } from '../makes'
import { always } from '../params'

export const picturesPort: InputPort = { type: 'image', multi: true, required: always }

/** What a kind that changes pictures on this PC has unless it says otherwise. */
export const FREE_EDIT = {
  inputs: { image: picturesPort },
  output: 'image',
  where: 'local',
  paid: false,
  cached: true,
  makes: onePerInput,
} as const

/** The same for one that has a model change them. */
export const MODEL_EDIT = { ...FREE_EDIT, where: 'cloud', paid: true } as const
