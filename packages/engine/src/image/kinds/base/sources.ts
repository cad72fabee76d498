// The kinds that begin a chain. Planning a run needs their values too.
import type { FlowNode } from '@pelmoria/contract'
import { type MediaValue, textValue } from '../../flow/flow-value'
import type { NodeKinds } from '../../flow/node-kind'
import { mediaValue } from '../../media/media-value'
import { first, only, str } from '../params'
import { inputFile } from './input-file'
import { BASE_COPY } from './texts'

const TEXT_MAX = 32_000

const picture = async ({ params }: FlowNode, cwd: string): Promise<MediaValue> => {
  const value = await mediaValue(inputFile(cwd, params.path))
  if (value?.type !== 'image') throw new Error(BASE_COPY.notImage)
  return value
}

export const SOURCE_KINDS: NodeKinds<'input' | 'prompt'> = {
  input: {
    kind: 'input',
    inputs: {},
    output: 'image',
    where: 'local',
    paid: false,
    cached: false,
    check: ({ params }) =>
      first(only(params, ['path']), () =>
        str(params.path).trim() ? null : "params.path (a file in this conversation's folder) is required",
      ),
    known: async (node, cwd) => [await picture(node, cwd)],
    run: async ({ node, cwd }) => ({ values: [await picture(node, cwd)], costUsd: 0 }),
  },
  prompt: {
    kind: 'prompt',
    inputs: {},
    output: 'text',
    where: 'local',
    paid: false,
    cached: false,
    check: ({ params }) =>
      first(
        only(params, ['text']),
        () => (str(params.text).trim() ? null : 'params.text is required'),
        () => (str(params.text).length > TEXT_MAX ? 'text is too long' : null),
      ),
    known: async ({ params }) => [textValue(str(params.text))],
    run: async ({ node }) => ({ values: [textValue(str(node.params.text))], costUsd: 0 }),
  },
}
