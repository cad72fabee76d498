import type { MediaValue } from '../../flow/flow-value'
import type { MediaBytes } from '../../flow/media-bytes'
import type { InputPort, NodeKind } from '../../flow/node-kind'
import type { RunContext } from '../../flow/run-context'
import { imagesIn } from '../inputs'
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

/** A node's `run` that edits all its input pictures with one call of `edit`, and stores the results. */
export const editAll =
  (edit: (images: MediaValue[], context: RunContext) => Promise<MediaBytes[]>): NodeKind['run'] =>
  async (context) => {
    const edited = await edit(imagesIn(context, 'image'), context)
    return { values: await context.keep(edited), costUsd: 0 }
  }

/** Defaults of the kinds that edit pictures with a model. */
export const MODEL_EDIT = { ...FREE_EDIT, where: 'cloud', paid: true } as const
