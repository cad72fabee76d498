import { readFile } from 'node:fs/promises'
import type { FlowNode } from '@pelmoria/contract'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import { str } from './params'

/** The part of a run context that these functions need. */
interface WithInputs {
  inputs: NodeInputs
}

/** The media of one type that arrived on a port, in the order of the edges. */
export const filesIn = ({ inputs }: WithInputs, port: string, type: MediaValue['type']): MediaValue[] =>
  (inputs[port] ?? []).filter((value): value is MediaValue => value.type === type)

export const imagesIn = (context: WithInputs, port: string): MediaValue[] => filesIn(context, port, 'image')

export const textIn = ({ inputs }: WithInputs, port: string): string[] =>
  (inputs[port] ?? []).flatMap((value) => (value.type === 'text' ? [value.text] : []))

/** The complete prompt: the texts from the input port, then the node's own. */
export const promptOf = ({ node, inputs }: WithInputs & { node: FlowNode }): string =>
  [...textIn({ inputs }, 'prompt'), str(node.params.prompt)].filter((text) => text.trim() !== '').join('\n\n')

export const readBytes = async ({ path, mediaType }: MediaValue): Promise<MediaBytes> => ({
  mediaType,
  data: await readFile(path),
})
