// Node kinds without inputs. Their values are also read when a run is planned.
import { textValue } from '../../flow/flow-value'
import type { NodeKinds } from '../../flow/node-kind'
import { fileInputNode } from '../file-input'
import { folderFile } from '../folder-file'
import { first, only, str } from '../params'
import { BASE_COPY } from './texts'

const INPUT_MAX_BYTES = 25 * 1024 * 1024
const TEXT_MAX = 32_000

/**
 * The full path of an input picture. Throws unless it is a regular file of allowed size in the conversation's folder.
 */
export const inputFile = (cwd: string, raw: unknown): string =>
  folderFile(cwd, raw, INPUT_MAX_BYTES, BASE_COPY)

export const SOURCE_KINDS: NodeKinds<'input' | 'prompt'> = {
  input: fileInputNode({ type: 'image', maxBytes: INPUT_MAX_BYTES, copy: BASE_COPY }),
  prompt: {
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
